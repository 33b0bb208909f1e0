#include "services/match_history/live_history.hpp"
#include <algorithm>
#include <map>
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_order.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/match_record.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/concurrent_requests.hpp"
#include "services/lcu/lcu_sgp_circuit.hpp"
#include "services/lcu/sgp_credentials.hpp"
#include "services/match_history/duo_partners.hpp"
#include "services/match_history/history_sources.hpp"
#include "services/match_history/lcu_timeline_source.hpp"
#include "services/match_history/match_detail.hpp"
#include "services/match_history/match_list_record.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::match_history {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::lcu"};

constexpr ClientHistorySize current_mode_size{.target = 100, .completed = 12};
constexpr std::size_t timelines_at_once = 4;
constexpr auto longest_timeline = 35s;

struct LiveRows {
    Json::Items rows;
    std::string source;
    bool is_whole = true;
};

// The client may have changed its player between two answers, before it says so.
bool is_somebody_elses(const Json& match, std::string_view puuid) {
    const auto names = [](const Json& id) { return !json_trimmed_string(id).empty(); };
    const bool names_players =
        std::ranges::any_of(match["participants"].items(), [&](const Json& each) { return names(each["puuid"]); }) ||
        std::ranges::any_of(match["participantIdentities"].items(),
                            [&](const Json& each) { return names(each["player"]["puuid"]); });
    return names_players && !find_match_participant(match, puuid);
}

WalkedHistory rows_from_sgp(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                            const QueueIds& extra_queues, std::size_t wanted) {
    if (lcu::sgp_circuit_open(link)) {
        log::info(target, "get-local-matches: SGP circuit open, skipping SGP history");
        return {};
    }
    lcu::recover_sgp_tokens(link, scope);
    if (!lcu::current_sgp_access(link.bridge)) return {};
    return fetch_sgp_history(link, scope, account, extra_queues, wanted);
}

LiveRows choose_rows(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                     const LiveHistorySettings& settings) {
    const QueueIds extra_queues = extra_history_queue_ids(link.bridge);
    const std::size_t wanted = settings.max_candidates;
    WalkedHistory told;
    std::string source = "sgp";
    if (settings.is_whole) told = rows_from_sgp(link, scope, account, extra_queues, wanted);
    if (told.rows.empty()) {
        told = fetch_client_history(link, scope, account, extra_queues, {wanted, settings.completed});
        source = settings.is_whole ? "lcu" : "lcu-light";
    }
    LiveRows live{std::move(told.rows), std::move(source), settings.is_whole && told.is_whole};

    // The service is late with what is being played now, and doesn't know every mode.
    if (live.source == "sgp" && !has_extra_queue_game(live.rows, extra_queues)) {
        Json::Items more = fetch_client_history(link, scope, account, extra_queues, current_mode_size).rows;
        if (has_extra_queue_game(more, extra_queues)) {
            append_rows(live.rows, std::move(more));
            live.source += "+lcu-current-mode";
        }
    }
    if (has_extra_queue_game(live.rows, extra_queues) && !live.source.contains("current-mode"))
        live.source += "+current-mode";

    std::erase_if(live.rows, [&](const Json& row) { return is_somebody_elses(row, account.puuid); });
    dedup_by_game_id(live.rows);
    std::ranges::stable_sort(live.rows, newest_match_first);
    if (live.rows.size() > wanted) {
        log::debug(target, "get-local-matches: truncating live candidate pool",
                   {{"before", live.rows.size()}, {"max_candidates", wanted}});
        live.rows.resize(wanted);
    }
    return live;
}

// What was told, with what is stored of it, and the stored Mayhem matches: the sources forget those.
Json::Items listed_matches(std::span<const match_store::ToldMatch> told, std::span<const Json> stored,
                           std::size_t maximum) {
    std::map<std::int64_t, const Json*> known;
    for (const Json& match : stored) known.emplace(listed_game_id(match), &match);
    Json::Items matches;
    for (const match_store::ToldMatch& match : told) {
        const auto row = known.extract(listed_game_id(match.summary));
        matches.push_back(match_store::renewed_summary(match, row.empty() ? nullptr : row.mapped()));
    }
    for (const auto& [game_id, match] : known)
        if (is_mayhem_queue_id((*match)["queueId"].as_i64().value_or(0))) matches.push_back(*match);
    std::ranges::stable_sort(matches, newest_match_first_strict);
    if (matches.size() > maximum) matches.resize(maximum);
    return matches;
}

// The match's id and what the second record says more than the first, or otherwise
Json additions(const Json& before, const Json& after) {
    Json more = Json::object();
    for (const auto& [key, value] : after.members())
        if (before[key] != value) more.set(key, value);
    if (!more.empty()) more.set("gameId", listed_game_id(after));
    return more;
}

// Full details are needed: in a row that names the player alone there is no opponent to compare him with.
Json with_timeline(lcu::ClientLink& link, const Scope& scope, std::string_view puuid, const Json& match) {
    const Scope limited = scope.within(longest_timeline);
    const std::int64_t game_id = listed_game_id(match);
    auto detail = lookup_match_detail_cache(game_id, puuid);
    if (!detail)
        if (auto fetched = fetch_match_detail(link, limited, game_id); fetched && !names_one_player(fetched->detail))
            detail = {std::move(fetched->detail), std::move(fetched->source)};
    Json completed = detail ? fetch_timeline_with_sgp_refresh(link, limited, match, detail->document, puuid) : match;
    if (limited.check()) return completed;
    if (scope.check()) log::warn(target, "get-local-matches: timeline enrichment item timed out");
    return match;
}

}

std::optional<LocalMatchHistory> collect_live_history(lcu::ClientLink& link, const Scope& scope,
                                                      const BoundAccount& account,
                                                      const LiveHistorySettings& settings) {
    const auto is_bound = [&] { return scope.check() && account_still_bound(link.bridge, account); };
    if (!is_bound()) return {};
    LiveRows live = choose_rows(link, scope, account, settings);
    if (live.rows.empty() || !is_bound()) return {};

    const std::size_t kept = std::min(live.rows.size(), std::max(settings.completed, timeline_enrich_limit()));
    persist_match_details_batch({live.rows.data(), kept}, account.puuid,
                                live.source == "sgp" ? "sgp-history" : "lcu-history");

    LocalMatchHistory history{.puuid = account.puuid,
                              .source = live.source,
                              .last_sync_time = live.is_whole ? link.bridge.clock().unix_ms() : 0,
                              .scanned_matches = static_cast<std::int64_t>(live.rows.size())};
    std::vector<match_store::ToldMatch> told;
    for (const Json& row : live.rows) {
        if (!is_bound()) return {};
        told.push_back({build_local_match_record(row, account.puuid), !names_one_player(row)});
    }
    history.duo_partners = compute_duo_partners(link.bridge, live.rows, account.puuid);

    if (!is_bound()) return {};
    if (const auto saved = renew_stored_history(history, told); !saved)
        log::warn(target, "get-local-matches: cache persist failed", {{"err", saved.error().text()}});
    const auto stored = load_stored_history(account.puuid);
    history.matches = listed_matches(told, stored ? stored->matches : Json::Items(), settings.max_candidates);
    return history;
}

bool complete_timelines(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                        LocalMatchHistory& history) {
    const std::vector<std::size_t> incomplete = matches_without_analysis(history);
    for (std::size_t begin = 0; begin < incomplete.size(); begin += timelines_at_once) {
        if (is_loading_or_playing(bridge::current_gameflow_phase(link.bridge))) break;
        const std::size_t count = std::min(timelines_at_once, incomplete.size() - begin);
        const log::Fields batch = {{"batch_start", begin}, {"batch_end", begin + count}, {"total", incomplete.size()}};
        log::info(target, "get-local-matches: timeline enrichment batch started", batch);
        Json::Items found(count);
        lcu::run_together(link.tasks, "match timelines", count, [&](std::size_t index) {
            Json& match = history.matches[incomplete[begin + index]];
            Json completed = with_timeline(link, scope, account.puuid, match);
            found[index] = additions(match, completed);
            match = std::move(completed);
        });
        if (!scope.check() || !account_still_bound(link.bridge, account)) return false;
        std::erase_if(found, [](const Json& each) { return each.empty(); });
        if (const auto stored = add_to_stored_matches(account.puuid, found); !stored)
            log::warn(target, "get-local-matches: cached timeline persist failed", {{"err", stored.error().text()}});
        log::info(target, "get-local-matches: timeline enrichment batch completed", batch);
    }
    return scope.check() && account_still_bound(link.bridge, account);
}

}
