#include "services/match_history/match_products.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/game/ganks/match_gank_profile.hpp"
#include "base/game/match_impact.hpp"
#include "services/match_history/current_player.hpp"
#include "services/match_store/gank_profiles.hpp"

namespace tarnivel::match_history {

static constexpr log::Target target{"tarnivel_app_lib::commands::lcu"};

namespace {

void store_product(std::int64_t game_id, std::string_view puuid, std::string_view name,
                   const match_store::DerivedProduct& product) {
    const auto stored = match_store::store_derived_product(stored_account_key(puuid), game_id, product);
    if (!stored)
        log::warn(target, fmt::format("match data hub {} write failed", name),
                  {{"game_id", game_id}, {"err", stored.error().text()}});
}

}

void store_match_products(std::int64_t game_id, const Json& detail, std::string_view puuid, const Json* timeline) {
    if (game_id < 1) return;
    if (timeline)
        if (const auto profile = build_match_gank_profile(detail, *timeline)) {
            const std::string key = gank_profile_cache_key(detail.to_text(), timeline->to_text());
            store_product(game_id, puuid, "gank-profile", match_store::gank_profile_product(key, *profile));
        }
    const Json scorecard = score_match_impact(detail, timeline);
    if (scorecard["status"] == "scored")
        store_product(game_id, puuid, "match-impact",
                      {.consumer = "match_impact",
                       .schema_version = "match_impact_scorecard_v1",
                       .input_hash = std::string(text_of(scorecard["inputHash"])),
                       .data = match_store::encode_blob(scorecard)});
}

}
