/*
 * Finds out for each player with a known puuid and champion how they have done with it this ranked
 * season. The scheduling call picks players whose loaded data gives a season and starts one
 * background task for each. A task first asks the shared result cache, and only on a miss waits
 * for a scan permit and reads the match history page by page. The figures then go into the
 * inspector's document under the same session, slot and fetch time. Since tasks can wait long,
 * session and holders are checked again after the waits. No lock on the cache is held during a
 * request.
 */
#include "services/lcu/inspector/season.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/lcu/inspector.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu::inspector"};
// Twelve pages of 50 reach back 600 games at most. A history whose end or season start isn't met
// by then counts as unreadable.
constexpr std::uint32_t pages = 12, games_on_a_page = 50;
// 8 MiB for the body as it is sent. What it unpacks to has a limit of its own in
// decode_season_history_page.
constexpr std::size_t wire_limit = 8 << 20;

// All that a task needs, held by value, because the roster and the document that it was made from
// may be gone when the task runs.
struct SeasonScan {
    bridge::InspectorSession session;
    SgpAccess access;
    std::string slot;
    std::uint64_t fetched_at = 0;
    std::int64_t champion_id = 0;
    SeasonScanKey key;
};

// Both must hold: the session is still the bridge's, and somebody still holds the inspector open.
bool inspector_session_current(const ClientLink& link, const bridge::InspectorSession& session) {
    return bridge::inspector_session_matches(link.bridge, session) && bridge::inspector_has_holders(link.bridge);
}

// Gets one page, beginning at the game with the offset start. The permit is kept until the page is
// unpacked and parsed, so this work counts against the shared limit of requests too.
Result<Json> fetch_page(ClientLink& link, const Scope& scope, const SeasonScan& scan, std::uint32_t start) {
    const auto permit = TRY(link.inspector.requests.acquire(scope));
    // Asked after the permit, as the wait for it can outlast the last holder; then no request is
    // sent.
    if (!bridge::inspector_has_holders(link.bridge)) return fail(std::string(cancelled));
    auto address = sgp_match_history_url(link, scan.access, scan.key.puuid,
                                         {.start = start, .count = games_on_a_page, .tag = scan.key.context.queueTag});
    if (!address) return fail(describe_sgp_error(address.error()));

    HttpRequest request = sgp_request(scan.access, *std::move(address));
    request.headers.emplace_back("Accept-Encoding", "gzip");
    request.decoded = false;  // both sizes are limited, so it is unpacked here
    request.limits.body = wire_limit;
    auto response = link.http->send(scope, std::move(request));
    // Only the size limit gets a text of its own; other transport errors pass on unchanged.
    if (!response && response.error().cause() == http_failure::too_large)
        return fail("season history page exceeds wire limit");
    if (!response) return std::unexpected(std::move(response).error());
    if (!response->ok()) return fail(fmt::format("status {}", response->status));
    // The server may answer unpacked although gzip was asked for, so the header decides. Without
    // the header the body is taken as plain.
    const bool gzipped = ascii_equal(response->header("Content-Encoding").value_or(""), "gzip");
    return decode_season_history_page(std::move(response->body), gzipped);
}

// Nothing when the history can't be read or doesn't add up.
SeasonResult read_season(ClientLink& link, const Scope& scope, const SeasonScan& scan) {
    using Verdict = SeasonScanAccumulator::Verdict;
    SeasonScanAccumulator season;
    auto champions = [&] { return std::make_shared<const SeasonChampions>(season.champions()); };
    std::uint32_t start = 0;
    for (std::uint32_t page = 0; page < pages; ++page) {
        const auto answer = fetch_page(link, scope, scan, start);
        if (!answer) {
            log::debug(target, "inspector: season history request failed", {{"err", answer.error().text()}});
            return {};
        }
        const Json& games = (*answer)["games"];
        if (!games.is_array()) return {};
        // An empty page is the end of the history, before any game older than the season was met.
        // The count is then good only if it agrees with the ranked record; without such a record
        // there is no result.
        if (games.empty()) return season.finishes_history(scan.key.context.rankedRecord) ? champions() : nullptr;
        const Verdict verdict = season.accumulate_season_page(games, scan.key);
        // A game from before the season was reached, so everything since its start has been
        // counted.
        if (verdict == Verdict::Complete) return champions();
        if (verdict == Verdict::Abort) return {};
        // Moves on by the games received, not by the page size: after pages of 50 and 30 games the
        // next one starts at 80. A short page thus doesn't end the scan.
        start += static_cast<std::uint32_t>(games.size());
    }
    return {};
}

// A cached value can itself be a null pointer, which means that a recent scan failed. It is
// returned like any other, so a failing history isn't read again at once.
SeasonResult find_season(ClientLink& link, const Scope& scope, const SeasonScan& scan) {
    auto now_ms = [&] { return link.bridge.clock().unix_ms_u64(); };
    auto known = [&] { return link.inspector.season_results.lock()->get(scan.key, now_ms()); };
    if (auto result = known()) return *result;
    const auto permit = link.inspector.season_scans.acquire(scope);
    if (!permit || !inspector_session_current(link, scan.session)) return {};
    if (auto result = known()) return *result;  // somebody else's scan, while this one waited

    SeasonResult champions = read_season(link, scope, scan);
    // A scan that was cut short also ends with nothing. Storing that would keep later scans of the
    // same key from trying until the entry expires.
    if (!scope.stopping() && inspector_session_current(link, scan.session))
        link.inspector.season_results.lock()->put(scan.key, champions, now_ms());
    return champions;
}

// Tells two cases apart: without a history the summary is an empty value, while a readable history
// without this champion gives a summary with 0 games and 0 wins.
Json summary_of(const SeasonScan& scan, const SeasonResult& champions) {
    if (!champions) return {};
    const auto found = champions->find(scan.champion_id);
    const ChampionSeasonStats stats = found == champions->end() ? ChampionSeasonStats() : found->second;
    return Json::object({{"championId", scan.champion_id},
                         {"queueType", scan.key.context.queueType},
                         {"seasonId", scan.key.context.seasonId},
                         {"games", stats.games},
                         {"wins", stats.wins},
                         {"kda", season_kda(stats)}});
}

void run_season_champion_scan(ClientLink& link, const Scope& scope, const SeasonScan& scan) {
    Json summary = summary_of(scan, find_season(link, scope, scan));
    if (scope.stopping()) return;
    // One store after the other, so that pages hear of the newest document last.
    const std::lock_guard ordered(link.inspector.season_stores);
    if (auto document = bridge::store_inspector_season_champion(link.bridge, scan.session, scan.slot, scan.fetched_at,
                                                                std::move(summary)))
        emit_player_inspector_update(link, *std::move(document));
}

// What the entry's data says of the season; nothing when there is nothing to scan for.
std::optional<SeasonScan> scan_for(ClientLink& link, const RosterPlayer& player,
                                   const bridge::InspectorSession& session, const InspectorSources& sources,
                                   const Json& entry, std::uint64_t now_ms) {
    // An entry that already has the member is left alone, whatever its value.
    if (!player.puuid || player.championId <= 0 || entry.contains("seasonChampion")) return {};
    const auto fetched_at = entry["fetchedAt"].as_u64();
    if (!fetched_at) return {};
    const LoadedPlayer loaded = link.inspector.results.lock()->get(sources.cache_key(*player.puuid, session), now_ms);
    // The cached load must be the very one that the entry shows, which equal fetch times tell.
    // Otherwise the season data could belong to another load than the figures on the page.
    if (!loaded || loaded->fetchedAt != fetched_at || !loaded->rankedSeason) return {};
    const RankedSeasonContext& season = *loaded->rankedSeason;
    const auto now = static_cast<std::int64_t>(now_ms);
    // The season includes its start and excludes its end, as in the count of the pages.
    if (now < season.seasonStart || now >= season.seasonEnd) return {};
    return SeasonScan{.session = session,
                      .access = *sources.sgp,
                      .slot = player.slot,
                      .fetched_at = *fetched_at,
                      .champion_id = player.championId,
                      .key = {sources.sgp->server_key, *player.puuid, season}};
}

}

void schedule_season_champion_fetches(ClientLink& link, const InspectorRoster& roster,
                                      const bridge::InspectorSession& session, const InspectorSources& sources,
                                      const Json& document) {
    // The check of sgp also covers scan_for, which reads it without asking again.
    if (!sources.sgp || !inspector_session_current(link, session)) return;
    const std::uint64_t now_ms = link.bridge.clock().unix_ms_u64();
    for (const RosterPlayer& player : roster.players) {
        auto scan = scan_for(link, player, session, sources, document["players"][player.slot], now_ms);
        if (!scan) continue;
        // The name holds session, slot and fetch time. Calling this again for the same document
        // while a task runs starts nothing, but a newer load of the player gets its own scan.
        auto claim = link.inspector.season_fetches.take(
            fmt::format("{} {} {}", session.mark(session.roster_key), scan->slot, scan->fetched_at));
        if (!claim) continue;
        // A claim can't be copied, but a lambda that holds it by shared pointer can. The name is
        // free again once the last copy of the lambda is gone. The link is held by reference and
        // must outlive the task.
        link.tasks.start("season champion",
                         [&link, scan = *std::move(scan), claim = std::make_shared<Claims::Claim>(*std::move(claim))](
                             const Scope& scope) { run_season_champion_scan(link, scope, scan); });
    }
}

}
