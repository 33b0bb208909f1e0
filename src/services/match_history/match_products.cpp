#include "services/match_history/match_products.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/missing.hpp"
#include "base/game/match_impact.hpp"
#include "services/match_history/current_player.hpp"
#include "services/match_store/derived_products.hpp"

namespace tarnivel::match_history {

static constexpr log::Target target{"tarnivel_app_lib::commands::lcu"};

void store_gank_profile(std::int64_t game_id, const Json& detail, std::string_view puuid, const Json* timeline) {
    if (game_id < 1) return;
    if (timeline) missing<"match history: profiles of ganks">();
    const Json scorecard = score_match_impact(detail, timeline);
    if (scorecard["status"] != "scored") return;
    const match_store::DerivedProduct product{.consumer = "match_impact",
                                              .schema_version = "match_impact_scorecard_v1",
                                              .input_hash = std::string(text_of(scorecard["inputHash"])),
                                              .data = match_store::encode_blob(scorecard)};
    const auto stored = match_store::store_derived_product(stored_account_key(puuid), game_id, product);
    if (!stored)
        log::warn(target, "match data hub match-impact write failed",
                  {{"game_id", game_id}, {"err", stored.error().text()}});
}

}
