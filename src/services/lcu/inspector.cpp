/*
 * Builds the inspector's document in two passes: the first shows the roster with what is already
 * known and goes to the pages at once, the second follows when the players have been looked up.
 * Both passes belong to one generation that the bridge hands out at the start, and a second
 * document that the bridge doesn't accept is never sent. The public functions choose between draft
 * and match roster and between known and fresh players, and run either in the caller's scope or in
 * a task. While the inspector is inactive, no refresh begins.
 */
#include "services/lcu/inspector.hpp"
#include <algorithm>
#include <array>
#include "base/core/text.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/concurrent_requests.hpp"
#include "services/lcu/inspector/player_loads.hpp"
#include "services/lcu/inspector/roster.hpp"
#include "services/lcu/inspector/season.hpp"
#include "services/lcu/inspector/snapshot.hpp"
#include "services/lcu/sgp_credentials.hpp"

namespace tarnivel::lcu {

namespace {

using bridge::BridgeState;
using bridge::InspectorSession;

// With known, the lookup is skipped if the earlier document has already settled the whole roster.
// With anew, it always runs, and each load is told to start afresh.
enum class Players { known, anew };
using Refresh = Json (*)(ClientLink&, const Scope&, const Json&);

std::uint64_t now_ms(const BridgeState& state) { return state.clock().unix_ms_u64(); }

std::vector<LoadedPlayer> load_players(ClientLink& link, const Scope& scope, const InspectorRoster& roster,
                                       const InspectorSession& session, const InspectorSources& sources,
                                       Players wanted) {
    const auto& puuids = roster.queryable_puuids;
    // Sized in full beforehand so that each task writes only its own element. The results thus
    // keep the order of queryable_puuids, whichever load ends first, and document_with relies on
    // that.
    std::vector<LoadedPlayer> players(puuids.size());
    run_together(link.tasks, "inspected player", puuids.size(), [&](std::size_t i) {
        players[i] = load_inspector_player(link, scope, session, sources, puuids[i], wanted == Players::anew);
    });
    return players;
}

Json document_with(const InspectorRoster& roster, const std::vector<LoadedPlayer>& loaded, std::uint64_t now) {
    Json document = build_inspector_snapshot(roster, true, {}, now);
    for (const RosterPlayer& player : roster.players) {
        if (!player.puuid) continue;
        const auto found = std::ranges::find_if(
            roster.queryable_puuids, [&](const std::string& puuid) { return ascii_equal(puuid, *player.puuid); });
        // The place of the puuid is also the place of its result: a player whose puuid stands
        // third takes loaded[2].
        const LoadedPlayer& result = loaded[static_cast<std::size_t>(found - roster.queryable_puuids.begin())];
        // A player whose load gave nothing keeps the entry that the roster alone produced.
        if (result) apply_player_load_result(*result, document.member("players").member(player.slot));
    }
    // Comes last because the results above have changed the players' entries since the document
    // was built.
    refresh_inspector_summary(document, true, now);
    return document;
}

void refresh_player_inspector(ClientLink& link, const Scope& scope, const InspectorRoster& roster, Players wanted) {
    BridgeState& state = link.bridge;
    // Only a document stored under the same roster key is carried over, so players of another
    // match or draft don't show up in this one.
    const Json earlier = bridge::inspector_snapshot_for_key(state, roster.key).value_or(Json());
    Json document = build_inspector_snapshot(roster, true, earlier, now_ms(state));
    // Without a generation the refresh ends before any page is told.
    const auto generation = bridge::begin_inspector_refresh(state, roster.key, document, roster.queryable_puuids);
    if (!generation) return;
    emit_player_inspector_update(link, document);
    if (roster.queryable_puuids.empty()) return;

    const InspectorSession session{roster.key, *generation, history_load_count(roster.stage)};
    // Must come before the sources are read, or they would be taken without the tokens recovered
    // here.
    recover_sgp_tokens(link, scope);
    const InspectorSources sources = InspectorSources::current(state);
    if (wanted == Players::anew || !roster_players_settled(document, roster)) {
        std::vector<LoadedPlayer> loaded;
        {
            // The claim lasts to the end of this block, so it covers the lookups and is released
            // before the commit. If it isn't granted, this refresh stops and leaves the pages with
            // the document from the first pass.
            const auto claim = link.inspector.refreshes.take(session.mark(roster.key));
            if (!claim) return;
            loaded = load_players(link, scope, roster, session, sources, wanted);
        }
        document = document_with(roster, loaded, now_ms(state));
        // When the bridge refuses the commit, the loaded document is dropped and the pages keep
        // what they have.
        if (!bridge::commit_inspector_snapshot(state, session, document, roster.queryable_puuids)) return;
        emit_player_inspector_update(link, document);
    }
    // Also reached when no lookup was needed; the document is then the one from the first pass.
    schedule_season_champion_fetches(link, roster, session, sources, document);
}

Json update_pregame(ClientLink& link, const Scope& scope, const Json& session, Players wanted) {
    // Checked when the work runs, not when it was asked for: a draft refresh that starts after the
    // game has begun only returns the stored document.
    if (is_player_inspector_active(link.bridge) &&
        !is_loading_or_playing(bridge::current_raw_gameflow_phase(link.bridge)))
        refresh_player_inspector(link, scope,
                                 build_champ_select_roster(session, champ_select_queue_id(session, link.bridge),
                                                           current_summoner_puuid(link.bridge)),
                                 wanted);
    return bridge::player_inspector_snapshot(link.bridge);
}

Json update_ingame(ClientLink& link, const Scope& scope, const Json& session, Players wanted) {
    if (is_player_inspector_active(link.bridge) &&
        is_loading_or_playing(session_phase_or_current(session, link.bridge)))
        refresh_player_inspector(link, scope, build_live_game_roster(session, current_summoner_puuid(link.bridge)),
                                 wanted);
    return bridge::player_inspector_snapshot(link.bridge);
}

void start(ClientLink& link, const Json& session, Refresh refresh) {
    // Spares a copy of the session and a task when nobody looks. The refresh asks again, since the
    // last page may leave before the task runs. The session is captured by value because the
    // caller's may be gone by then.
    if (!is_player_inspector_active(link.bridge)) return;
    link.tasks.start("player inspector",
                     [&link, session, refresh](const Scope& scope) { refresh(link, scope, session); });
}

std::string_view inspector_stage_for_phase(GamePhase phase) {
    if (is_in_lobby(phase)) return "lobby";
    // The results after a match still count as in-game.
    if (is_loading_or_playing(phase) || has_match_results(phase)) return "in-game";
    return phase == GamePhase::champ_select ? "champ-select" : "unavailable";
}

}

Json refresh_player_inspector_pregame(ClientLink& link, const Scope& scope, const Json& session) {
    return update_pregame(link, scope, session, Players::known);
}
Json reload_player_inspector_pregame(ClientLink& link, const Scope& scope, const Json& session) {
    return update_pregame(link, scope, session, Players::anew);
}
Json refresh_player_inspector_ingame(ClientLink& link, const Scope& scope, const Json& session) {
    return update_ingame(link, scope, session, Players::known);
}
Json reload_player_inspector_ingame(ClientLink& link, const Scope& scope, const Json& session) {
    return update_ingame(link, scope, session, Players::anew);
}

void start_inspector_refresh_pregame(ClientLink& link, const Json& session) {
    start(link, session, refresh_player_inspector_pregame);
}
void start_inspector_refresh_ingame(ClientLink& link, const Json& session) {
    start(link, session, refresh_player_inspector_ingame);
}
void start_inspector_reload_ingame(ClientLink& link, const Json& session) {
    start(link, session, reload_player_inspector_ingame);
}

void clear_player_inspector(ClientLink& link) {
    // The reset has to come first, or the next line would find the old document complete and send
    // the players out again.
    bridge::reset_player_inspector(link.bridge);
    Json document = resolve_inspector_query_stage(link.bridge);
    bridge::set_player_inspector_snapshot(link.bridge, document);
    emit(link, "player-inspector-update", document);
    emit(link, "player-inspector:clear", std::move(document));
}

Json empty_inspector_snapshot(const BridgeState& state) {
    const InspectorRoster nobody{.stage = inspector_stage_for_phase(bridge::current_raw_gameflow_phase(state)),
                                 .queueId = bridge::current_game_facts(state).queue};
    return build_inspector_snapshot(nobody, is_player_inspector_active(state), {}, now_ms(state));
}

Json resolve_inspector_query_stage(const BridgeState& state) {
    Json document = bridge::player_inspector_snapshot(state);
    // If even one of the four parts is missing, the stored document is replaced as a whole; a page
    // never gets it half filled.
    const bool is_complete = document.contains("queryStage") && document.contains("teams") &&
                             document.contains("players") && document.contains("summary");
    return is_complete ? document : empty_inspector_snapshot(state);
}

void emit_player_inspector_update(ClientLink& link, Json document) {
    // The first event gets a copy and the second takes the document itself, so the two can't be
    // swapped without moving the copy too.
    emit(link, "player-inspector-update", document);
    emit(link, "player-inspector:analysis-updated", std::move(document));
}

}
