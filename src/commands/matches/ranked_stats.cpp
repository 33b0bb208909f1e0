#include "commands/matches/ranked_stats.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/client_link.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view solo_queue = "RANKED_SOLO_5x5";
constexpr const char* account_changed = "ranked_account_changed";
constexpr const char* read_unavailable = "ranked_read_unavailable";

// Whose rank is asked for. It counts only while the same client is connected with the same player.
struct RankedAccount {
    std::string puuid;
    lcu::LcuConnection connection;
    std::uint64_t generation = 0;
};

bool is_signed_in(const bridge::BridgeInner& inner, std::string_view puuid) {
    return !puuid.empty() && inner.current_summoner["puuid"].as_text() == puuid;
}

Result<RankedAccount> ranked_account_snapshot(const bridge::BridgeState& state, std::string_view puuid) {
    const auto inner = state.inner.lock();
    if (!inner->lcu_connection) return fail("lcu_not_connected");
    if (!is_signed_in(*inner, puuid)) return fail(account_changed);
    return RankedAccount{std::string(puuid), *inner->lcu_connection, inner->connection_generation};
}

// False when it isn't the same account any more.
bool store_rank_band(bridge::BridgeState& state, const RankedAccount& account, std::optional<std::string_view> band) {
    auto inner = state.inner.lock();
    if (inner->connection_generation != account.generation || inner->lcu_connection != account.connection ||
        !is_signed_in(*inner, account.puuid))
        return false;
    inner->rank_bracket = band;
    return true;
}

const Json* solo_queue_entry(const Json& stats) {
    const auto queues = stats["queues"].items();
    if (!queues.empty()) {
        const auto is_solo = [](const Json& entry) { return entry["queueType"].as_text() == solo_queue; };
        return std::ranges::count_if(queues, is_solo) == 1 ? &*std::ranges::find_if(queues, is_solo) : nullptr;
    }
    const Json* const entry = stats["queueMap"].find(solo_queue);
    if (!entry) return nullptr;
    const std::string_view type = text_of((*entry)["queueType"]);
    return type.empty() || type == solo_queue ? entry : nullptr;
}

bool is_provisional(const Json& entry) {
    for (const char* key : {"isProvisional", "isPlacement", "provisional"})
        if (!entry[key].is_null() && entry[key].as_bool() != false) return true;
    for (const char* key : {"provisionalGamesRemaining", "placementGamesRemaining"})
        if (!entry[key].is_null() && json_i64_or_text(entry[key]) != 0) return true;
    return false;
}

Result<Json> fetch_own_rank(lcu::ClientLink& link, const Scope& scope, std::string_view expected_puuid) {
    const std::string user_scope = settings::current_user_scope_key();
    const RankedAccount account = TRY(ranked_account_snapshot(link.bridge, trim(expected_puuid)));
    const auto stats =
        lcu::lcu_get_json(scope, *link.http, account.connection, lcu::resource::ranked_stats_of(account.puuid));
    if (!stats || !((*stats)["queues"].is_array() || (*stats)["queueMap"].is_object())) {
        store_rank_band(link.bridge, account, {});
        return fail(read_unavailable);
    }
    if (!store_rank_band(link.bridge, account, solo_rank_band(*stats))) return fail(account_changed);

    const Json queues = lcu::ranked_queue_entries(*stats);
    if (settings::current_user_scope_key() == user_scope)
        match_store::store_last_connected_ranked(user_scope, account.puuid, queues);
    return Json::object({{"success", true},
                         {"puuid", account.puuid},
                         {"source", "lcu-ranked-self"},
                         {"data", Json::object({{"queues", queues}})}});
}

}

std::optional<std::string_view> solo_rank_band(const Json& ranked_stats) {
    const Json* const entry = solo_queue_entry(ranked_stats);
    if (!entry || is_provisional(*entry)) return {};
    const std::string_view own = text_of((*entry)["tier"]);
    const std::string tier = to_upper(own.empty() ? text_of((*entry)["ratedTier"]) : own);
    if (one_of(tier, {"IRON", "BRONZE", "SILVER", "GOLD"})) return "gold_and_below";
    if (one_of(tier, {"PLATINUM", "EMERALD"})) return "platinum_emerald";
    if (one_of(tier, {"DIAMOND", "MASTER", "GRANDMASTER", "CHALLENGER"})) return "diamond_plus";
    return {};
}

void add_ranked_stats_commands(CommandRegistry& registry) {
    registry.add("player_profile_get_ranked_stats", [](CommandCall& call) {
        return fetch_own_rank(call.application.managed().get<lcu::ClientLink>(), call.scope,
                              call.text("expectedPuuid"));
    });
}

}
