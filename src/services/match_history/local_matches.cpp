#include "services/match_history/local_matches.hpp"
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/client_link.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::match_history {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::lcu"};
constexpr const char* account_changed = "local_matches_account_changed";

std::string current_puuid(const bridge::BridgeState& state) {
    return std::string(json_trimmed_string(lcu::current_summoner(state)["puuid"]));
}

bool is_outside_game(const bridge::BridgeState& state) {
    return !is_loading_or_playing(bridge::current_gameflow_phase(state));
}

void note_page(log::Level level, std::string_view message, HistoryPage page, const Json& list) {
    log::write(level, target, message,
               {{"page", page.number},
                {"page_size", page.size},
                {"matches", list["matches"].size()},
                {"source", json_trimmed_string(list["source"])}});
}

Json with_status(Json list, std::string_view status, bool refreshing) {
    set_local_matches_sync_status(list, status, refreshing);
    return list;
}

Json stored_page(Json list, bool refreshing) {
    return with_status(std::move(list), refreshing ? "background-refreshing" : "cache", refreshing);
}

Json empty_page(std::string_view puuid, HistoryPage page, std::int64_t last_sync_time) {
    return build_local_matches_page(
        {.puuid = std::string(puuid), .source = "cache-miss", .last_sync_time = last_sync_time}, page);
}

}

Result<Json> LocalMatches::page(const Scope& scope, HistoryPage page) {
    const auto connection = bridge::current_lcu_connection(link_.bridge);
    return connection ? connected_page(scope, *connection, page) : offline_page(scope, page);
}

Result<Json> LocalMatches::offline_page(const Scope& scope, HistoryPage page) {
    const std::string user_scope = settings::current_user_scope_key();
    const auto list = TRY(offline_reads_.read(scope, {user_scope, page}, [&] {
        return read_offline_local_matches(match_store::read_last_connected_account(user_scope), page);
    }));
    // A client that came meanwhile may be another player's.
    if (settings::current_user_scope_key() != user_scope) return fail(account_changed);
    if (bridge::current_lcu_connection(link_.bridge)) {
        const std::string current = current_puuid(link_.bridge);
        if (current.empty() || current != json_trimmed_string((*list)["puuid"])) return fail(account_changed);
    }
    log::info(target, "get-local-matches: offline history read",
              {{"page", page.number},
               {"page_size", page.size},
               {"status", (*list)["syncStatus"]},
               {"matches", (*list)["matches"].size()},
               {"last_sync_time", (*list)["lastSyncTime"]}});
    return *list;
}

Result<Json> LocalMatches::connected_page(const Scope& scope, const bridge::LcuConnection& connection,
                                          HistoryPage page) {
    Json summoner = lcu::current_summoner(link_.bridge);
    if (summoner.is_null())
        if (auto told = lcu::lcu_get_json(scope, *link_.http, connection, lcu::resource::current_summoner))
            summoner = *std::move(told);
    const std::string puuid(json_trimmed_string(summoner["puuid"]));

    StoredPage stored = TRY(connected_history_read(scope, {puuid, connection}, page));
    if (stored) {
        refresh_.tell_of_matches({puuid, connection}, std::as_const(stored->page)["matches"].items());
        note_page(log::Level::info, "get-local-matches: cache hit", page, stored->page);
        const bool refreshing = stored->refresh_due && refresh_.maybe_start_background_history_refresh(puuid);
        return stored_page(std::move(stored->page), refreshing);
    }
    if (!is_outside_game(link_.bridge)) return with_status(empty_page(puuid, page, 0), "cache", false);
    return first_page(scope, {puuid, connection}, page);
}

// Nothing is stored yet: a quick look at what the client has, while the whole list is being fetched.
Result<Json> LocalMatches::first_page(const Scope& scope, const BoundAccount& account, HistoryPage page) {
    const auto live =
        TRY(first_looks_.get(scope, account.puuid, [&]() -> Result<std::shared_ptr<const LocalMatchHistory>> {
            auto list = collect_live_history(link_, scope, account, light_read);
            if (!list) return nullptr;
            list->last_sync_time = link_.bridge.clock().unix_ms();
            return std::make_shared<const LocalMatchHistory>(*std::move(list));
        }));
    const bool refreshing = refresh_.maybe_start_background_history_refresh(account.puuid);
    if (live) {
        refresh_.tell_of_matches(account, live->matches);
        Json list = build_local_matches_page(*live, page);
        note_page(log::Level::info, "get-local-matches: live light refresh returned rows", page, list);
        return with_status(std::move(list), refreshing ? "light-page-background-refreshing" : "light-page", refreshing);
    }
    log::info(target, "get-local-matches: live history empty, checking cache fallback");
    if (StoredPage stored = TRY(connected_history_read(scope, account, page))) {
        note_page(log::Level::info, "get-local-matches: fallback cache hit", page, stored->page);
        return stored_page(std::move(stored->page), refreshing);
    }
    log::debug(target, "get-local-matches: cache miss", {{"page", page.number}, {"page_size", page.size}});
    return with_status(empty_page(account.puuid, page, link_.bridge.clock().unix_ms()),
                       refreshing ? "background-refreshing" : "cache-miss", refreshing);
}

Result<LocalMatches::StoredPage> LocalMatches::connected_history_read(const Scope& scope, const BoundAccount& account,
                                                                      HistoryPage page) {
    const ConnectedKey key{account.puuid, page, history_revision(), is_outside_game(link_.bridge)};
    const auto stored = TRY(connected_reads_.read(scope, key, [&] {
        // During a game nothing is worth more than a quick answer.
        const HistoryRows rows = key.outside_game ? HistoryRows::completed : HistoryRows::as_stored;
        return read_cached_local_matches(account.puuid, page, rows, link_.bridge.clock().unix_ms_u64());
    }));
    // A client that came meanwhile and hasn't named its player yet may be another one's.
    const auto connection = bridge::current_lcu_connection(link_.bridge);
    const std::string current = current_puuid(link_.bridge);
    const bool may_be_another = connection && connection != account.connection;
    if (current != account.puuid && (may_be_another || !current.empty())) return fail(account_changed);
    return *stored;
}

}
