/*
 * Answers the pages by picking the session that fits the current phase, the match's or the
 * draft's, and handing it to the matching refresh or reload. Each request takes that session once
 * and uses it to the end, so a phase that changes meanwhile doesn't mix the two. Without a session
 * the pages get a document that names no players.
 */
#include "services/lcu/inspector/page_requests.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/inspector.hpp"
#include "services/lcu/inspector/roster.hpp"

namespace tarnivel::lcu {

namespace {

// What the players are read from; null outside a match and a draft.
struct CurrentSession {
    explicit CurrentSession(const bridge::BridgeState& state)
        : in_game(is_loading_or_playing(bridge::current_raw_gameflow_phase(state))),
          session(in_game ? bridge::current_gameflow_session(state) : bridge::current_champ_select_session(state)) {}

    Json refresh(ClientLink& link, const Scope& scope) const {
        return in_game ? refresh_player_inspector_ingame(link, scope, session)
                       : refresh_player_inspector_pregame(link, scope, session);
    }
    Json reload(ClientLink& link, const Scope& scope) const {
        return in_game ? reload_player_inspector_ingame(link, scope, session)
                       : reload_player_inspector_pregame(link, scope, session);
    }
    // Builds the roster from the same session that a reload would use and ignores case when
    // comparing, so a puuid in other letters is still found.
    bool shows(const bridge::BridgeState& state, std::string_view puuid) const {
        const auto own = current_summoner_puuid(state);
        const InspectorRoster roster =
            in_game ? build_live_game_roster(session, own)
                    : build_champ_select_roster(session, champ_select_queue_id(session, state), own);
        return std::ranges::any_of(roster.queryable_puuids,
                                   [&](const std::string& known) { return ascii_equal(known, puuid); });
    }

    // Must stay declared before session: members are initialised in the order of declaration, and
    // the initialiser of session reads this one.
    bool in_game;
    Json session;
};

Json show_nobody(ClientLink& link) {
    Json document = empty_inspector_snapshot(link.bridge);
    bridge::set_player_inspector_snapshot(link.bridge, document);
    emit_player_inspector_update(link, document);
    return document;
}

}

Json set_player_inspector_active(ClientLink& link, const Scope& scope, std::string_view page, bool active) {
    bridge::set_player_inspector_holder(link.bridge, page, active);
    // Asked after the page's own wish is recorded, because another page may still be looking. Only
    // when the last one has left are the players cleared.
    if (!is_player_inspector_active(link.bridge)) {
        Json document = show_nobody(link);
        // show_nobody has already sent the update; this event follows it and carries the same
        // document.
        emit(link, "player-inspector:clear", document);
        return document;
    }
    // One page has left while others still look, so the stored document will do and nothing is
    // looked up.
    if (!active) return bridge::player_inspector_snapshot(link.bridge);
    const CurrentSession current(link.bridge);
    return current.session.is_null() ? show_nobody(link) : current.refresh(link, scope);
}

Json reload_player_inspector(ClientLink& link, const Scope& scope) {
    if (!is_player_inspector_active(link.bridge)) return resolve_inspector_query_stage(link.bridge);
    const CurrentSession current(link.bridge);
    if (!current.session.is_null()) return current.reload(link, scope);
    // Nothing to read players from: the old ones are forgotten and an empty document is stored. It
    // isn't sent to the pages as show_nobody would do; only the caller gets it.
    bridge::reset_player_inspector(link.bridge);
    Json document = empty_inspector_snapshot(link.bridge);
    bridge::set_player_inspector_snapshot(link.bridge, document);
    return document;
}

Result<Json> reload_inspected_player(ClientLink& link, const Scope& scope, std::string_view puuid) {
    puuid = trim(puuid);
    if (puuid.empty()) return fail("player-inspector:reload-player: missing puuid");
    if (!is_player_inspector_active(link.bridge)) return fail("player-inspector is inactive");
    const CurrentSession current(link.bridge);
    if (!current.shows(link.bridge, puuid)) return fail("player-inspector player is not visible in the current roster");
    // The puuid only decides whether the request is accepted; the reload covers the whole roster.
    return current.reload(link, scope);
}

}
