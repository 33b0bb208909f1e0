/*
 * Renews a player's stored match list in a background task and tells the pages what came of it.
 * The public entry admits one task per puuid, then try_until_done makes several attempts, each
 * reading the list from the client's side and completing timelines on the stored copy. Before an
 * attempt, and again before pages are told, the account binding is checked, because sign-in and
 * game phase can change during the pauses. Admission and rest times lie in a map under a lock, and
 * the match last waited for in an atomic.
 */
#include "services/match_history/history_refresh.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/match_record.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/inspector.hpp"

namespace tarnivel::match_history {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::lcu"};

// Five attempts with at most 63 seconds of pauses between them; the first starts at once.
constexpr Duration pauses_before_attempts[] = {0s, 3s, 10s, 20s, 30s};
constexpr auto rest = 60s;
constexpr std::size_t most_seen = 100;

bool has_match(const LocalMatchHistory& list, std::int64_t game_id) {
    return std::ranges::find(list.matches, game_id, listed_game_id) != list.matches.end();
}

}

void HistoryRefresh::tell_of_matches(const BoundAccount& account, std::span<const Json> matches) const {
    SeenMatches seen{account, {}};
    // Takes the first hundred rows and skips those without an id, so fewer than a hundred ids may
    // be told. With none left, or no puuid, the observers aren't called.
    for (const Json& match : matches.first(std::min(matches.size(), most_seen)))
        if (const std::int64_t game_id = listed_game_id(match); game_id >= 1) seen.game_ids.push_back(game_id);
    if (!account.puuid.empty() && !seen.game_ids.empty()) matches_seen.notify(seen);
}

bool HistoryRefresh::maybe_start_background_history_refresh(std::string_view puuid) {
    puuid = trim(puuid);
    if (puuid.empty() || is_loading_or_playing(bridge::current_gameflow_phase(link_.bridge))) return false;
    // Spellings that differ only in case share one entry, and so one task and one rest.
    const std::string key = ascii_lower(puuid);
    {
        auto refreshes = refreshes_.lock();
        const auto [found, is_first] = refreshes->try_emplace(key);
        Refresh& refresh = found->second;
        if (refresh.is_running) return true;
        // A new entry has no end time yet, so the rest applies only to one that was there before.
        // After an end at 12:00:00, a call at 12:00:59 is turned down and one at 12:01:00 starts a
        // task.
        if (!is_first && link_.bridge.clock().now() - refresh.ended_at < rest) return false;
        // Set under the same lock as the checks, so two calls at once can't both start a task.
        refresh.is_running = true;
    }
    link_.tasks.start("match history refresh", [this, key, player = std::string(puuid)](const Scope& scope) {
        const std::int64_t started_at = link_.bridge.clock().unix_ms();
        std::optional<LocalMatchHistory> list;
        {
            // Counted from the end: pages ask again when they hear of it, and what is still missing then must not start
            // the next refresh at once.
            AtExit ended([&] { (*refreshes_.lock())[key] = {false, link_.bridge.clock().now()}; });
            list = try_until_done(scope, player);
        }
        // Stands outside the block so that the end is recorded first: a page that asks again on
        // the event meets the rest and not a running task.
        if (!scope.stopping()) tell_pages(player, std::move(list), started_at);
    });
    return true;
}

std::optional<LocalMatchHistory> HistoryRefresh::try_until_done(const Scope& scope, const std::string& puuid) {
    const auto stored = load_stored_history(puuid);
    // A list synced lately that lacks only timelines isn't fetched again. This is decided once and
    // holds for all attempts.
    const bool only_timelines = stored && is_freshly_synced(*stored, link_.bridge.clock().unix_ms_u64()) &&
                                history_needs_timeline_enrichment(*stored);
    const std::int64_t just_played = link_.bridge.inner.lock()->finished_game_id.value_or(0);
    // The exchange lets only the first refresh after a match wait for it; a later one with the
    // same id takes the first list it gets. Before the first finished match both values are 0 and
    // nothing is awaited.
    const bool awaits_match = waited_for_.exchange(just_played) != just_played;
    std::optional<LocalMatchHistory> newest;
    for (const Duration pause : pauses_before_attempts) {
        if (!scope.sleep(pause)) return {};
        const auto connection = bridge::current_lcu_connection(link_.bridge);
        const AccountBinding binding = account_binding_state(link_.bridge, puuid);
        // A changed account ends the whole refresh and drops even a list that an earlier attempt
        // brought. One that isn't ready only uses up this attempt.
        if (binding == AccountBinding::changed) return {};
        if (binding == AccountBinding::not_ready || !connection) continue;
        // A failed attempt leaves the list of an earlier one in place.
        if (auto list = refresh_once(scope, {puuid, *connection}, only_timelines)) newest = std::move(list);
        // A match's end is when pages ask, and the client lists the match some seconds later.
        if (newest && (!awaits_match || has_match(*newest, just_played))) return newest;
    }
    // The awaited match never showed up, or no attempt succeeded: the newest list is given all the
    // same, or nothing.
    return newest;
}

std::optional<LocalMatchHistory> HistoryRefresh::refresh_once(const Scope& scope, const BoundAccount& account,
                                                              bool only_timelines) {
    std::optional<LocalMatchHistory> live;
    if (!only_timelines) {
        live = collect_live_history(link_, scope, account, thorough_read);
        if (!live) return {};
        tell_of_matches(account, live->matches);
    }
    // What pages will get next, so that it is the same matches that they find complete.
    auto list = load_stored_history(account.puuid);
    // With nothing stored the live list has to do. When only timelines were wanted there is no
    // live list either, and the attempt counts as failed.
    if (!list || list->matches.empty()) return live;
    if (only_timelines)
        log::info(target, "get-local-matches: enriching cached timelines without refetching history",
                  {{"matches", list->matches.size()}, {"timeline_limit", timeline_enrich_limit()}});
    list->source = live ? live->source : "cache-timeline";
    if (live) list->scanned_matches = live->scanned_matches;
    // If the timelines can't be completed the live list isn't returned either, and the next
    // attempt begins from the start.
    if (!complete_timelines(link_, scope, account, *list)) return {};
    return list;
}

void HistoryRefresh::tell_pages(std::string_view puuid, std::optional<LocalMatchHistory> list,
                                std::int64_t started_at) {
    const AccountBinding binding = account_binding_state(link_.bridge, puuid);
    const bool is_known = json_trimmed_string(lcu::current_summoner(link_.bridge)["puuid"]) == puuid;
    // A list is told only while the account is bound. A failure is also told when just the
    // connection is missing and the summoner on record is still this player.
    if (binding == AccountBinding::changed || (binding == AccountBinding::not_ready && (list || !is_known))) return;

    const std::int64_t now = link_.bridge.clock().unix_ms();
    if (!list) {
        bridge::emit_to_all(link_.application, "local-matches-updated",
                            Json::object({{"puuid", puuid},
                                          {"source", "cache"},
                                          {"completedAt", now},
                                          {"candidateCount", 0},
                                          {"gpiSampleCount", 0},
                                          {"backgroundRefreshInProgress", false},
                                          {"warning", "live_history_empty"}}));
        return;
    }
    // Comes before the counts below, so that they cover only the matches that remain.
    leave_out_unlisted(list->matches);
    const auto with_fights = std::ranges::count_if(
        list->matches, [](const Json& match) { return match["combatTimelineAvailable"].as_bool() == true; });
    bridge::emit_to_all(
        link_.application, "local-matches-updated",
        Json::object(
            {{"puuid", puuid},
             {"source", list->source},
             {"updated", true},
             {"startedAt", started_at},
             {"completedAt", now},
             {"candidateCount", list->matches.size()},
             {"gpiSampleCount", count_gpi_samples(list->matches)},
             {"scannedMatches", list->scanned_matches},
             {"timelineEnrichment", Json::object({{"target", timeline_enrich_limit()}, {"available", with_fights}})}}));
    bridge::emit_to_all(link_.application, "player-inspector-update", lcu::resolve_inspector_query_stage(link_.bridge));
}

}
