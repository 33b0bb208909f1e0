/*
 * Builds the JSON document of the player inspector from a roster and keeps it up to date as loads
 * come in. Each player's status carries the state: hidden without a puuid, visible until loaded,
 * then loaded, partial or unavailable. Building a snapshot also fills the summary. Applying a load
 * result changes just the one player, so the summary has to be refreshed afterwards.
 */
#include "services/lcu/inspector/snapshot.hpp"
#include <algorithm>

namespace tarnivel::lcu {

namespace {

// Here the number is only told to the pages. The limit itself is the requests semaphore in
// InspectorWork, and the two have to agree.
constexpr int concurrent_requests = 4;

// The earlier data is found by slot, which names a place in a team and not a person. The earlier
// document must therefore be of the same roster, or a player would inherit another's data.
Json player_object(const RosterPlayer& player, const Json& earlier) {
    Json object = Json::object({{"slot", player.slot},
                                {"side", player.side},
                                {"index", player.index},
                                {"status", player.puuid ? "visible" : "hidden"},
                                {"isSelf", player.isSelf},
                                {"championId", player.championId},
                                {"assignedPosition", player.assignedPosition},
                                {"visibilityReason", player.visibilityReason}});
    // A hidden player takes over nothing, even if the earlier document had data in that slot.
    if (!player.puuid) return object;
    // The earlier status replaces the "visible" set above, so a loaded player stays loaded.
    // Members that the earlier document lacks are left out.
    for (const char* key : {"status", "identity", "ranked", "recentGames", "aggregate", "source", "fetchedAt",
                            "coverage", "seasonChampion"})
        if (const Json* known = earlier["players"][player.slot].find(key)) object.set(key, *known);
    return object;
}

std::string_view status_of(const PlayerCoverage& coverage) {
    return coverage.all() ? "loaded" : coverage.any() ? "partial" : "unavailable";
}

}

std::uint32_t history_load_count(std::string_view stage) { return stage == "in-game" ? 20 : 10; }

Json build_inspector_snapshot(const InspectorRoster& roster, bool active, const Json& earlier, std::uint64_t now_ms) {
    Json allies = Json::array(), enemies = Json::array(), players = Json::object();
    for (const RosterPlayer& player : roster.players) {
        (player.side == "ally" ? allies : enemies).push(player.slot);
        players.set(player.slot, player_object(player, earlier));
    }
    Json document = Json::object({
        {"settings", Json::object({{"enabled", active},
                                   {"concurrency", concurrent_requests},
                                   {"matchHistoryLoadCount", history_load_count(roster.stage)},
                                   {"gameDetailsLoadCount", 0}})},
        {"queryStage", Json::object({{"phase", roster.stage},
                                     {"queueId", roster.queueId},
                                     {"active", active},
                                     {"gameInfo", Json::object({{"queueId", roster.queueId}})}})},
        {"teams", Json::object({{"ally", std::move(allies)}, {"enemy", std::move(enemies)}})},
        {"players", std::move(players)},
    });
    // Comes last because it counts from the teams and players already in the document.
    refresh_inspector_summary(document, active, now_ms);
    return document;
}

// Overwrites what a load provides and leaves the members that came from the roster, such as slot
// and champion, as they are.
void apply_player_load_result(const PlayerLoadResult& result, Json& player) {
    player.set("status", status_of(result.coverage));
    player.set("identity", result.identity);
    player.set("ranked", result.ranked);
    player.set("recentGames", result.recentGames);
    player.set("aggregate", result.aggregate);
    player.set("source", result.source);
    player.set("fetchedAt", result.fetchedAt);
    player.set("coverage", Json::object({{"profile", result.coverage.profile},
                                         {"ranked", result.coverage.ranked},
                                         {"history", result.coverage.history}}));
}

// Counts anew from the statuses instead of adjusting old numbers. Unavailable players are in the
// total but in none of the status counts: of 10 players with 3 hidden, 2 visible, 4 loaded and 1
// unavailable, 6 are queryable.
void refresh_inspector_summary(Json& document, bool active, std::uint64_t now_ms) {
    const Json& players = document["players"];
    auto count = [&](std::string_view status) {
        return std::ranges::count_if(players.members(),
                                     [&](const auto& player) { return player.value["status"].as_text() == status; });
    };
    const auto visible = count("visible"), loaded = count("loaded"), partial = count("partial");
    document.set("summary", Json::object({{"active", active},
                                          {"totalPlayers", players.members().empty() ? 0 : players.size()},
                                          {"allyCount", document["teams"]["ally"].items().size()},
                                          {"enemyCount", document["teams"]["enemy"].items().size()},
                                          {"hiddenPlayers", count("hidden")},
                                          {"visiblePlayers", visible},
                                          {"loadedPlayers", loaded},
                                          {"partialPlayers", partial},
                                          {"queryablePlayers", visible + loaded + partial},
                                          {"lastUpdatedAt", now_ms}}));
}

// Hidden players count as settled, since nothing will be loaded for them. Unavailable ones don't,
// so a player whose load brought nothing keeps the roster unsettled. An empty roster is settled.
bool roster_players_settled(const Json& document, const InspectorRoster& roster) {
    return std::ranges::all_of(roster.players, [&](const RosterPlayer& player) {
        const auto status = document["players"][player.slot]["status"].as_text();
        return !player.puuid || status == "loaded" || status == "partial";
    });
}

}
