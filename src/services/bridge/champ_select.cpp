/*
 * Decides which champion-select session counts, which phase follows from it, and whether the draft
 * or game is Mayhem. Sessions come from several sources that may lag behind each other, so
 * evidence is tied to a game by its id where both ids are known, and a finished game is refused. A
 * new session has to pass accept_champ_select_session before it is stored, because that call drops
 * what an earlier game left behind. The overloads on BridgeState take the lock and call those on
 * the record.
 */
#include "services/bridge/champ_select.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/match_queues.hpp"
#include "services/bridge/bridge_inner.hpp"

namespace tarnivel::bridge {

namespace {

constexpr std::int64_t mayhem_map = 12;
constexpr std::string_view mayhem_mode = "KIWI";

bool is_mayhem_mode(std::string_view mode) { return ascii_equal(mode, mayhem_mode); }

// A missing id proves nothing: with one absent, this function and the next both say false, so
// callers act only on two known ids.
bool known_and_equal(std::optional<std::int64_t> a, std::optional<std::int64_t> b) { return a && b && *a == *b; }
bool known_and_different(std::optional<std::int64_t> a, std::optional<std::int64_t> b) { return a && b && *a != *b; }

bool is_mayhem(const GameFacts& facts) { return is_mayhem_queue(facts.queue, facts.map, facts.mode); }
bool stored_facts_are_mayhem(const BridgeInner& inner) {
    return is_mayhem_queue(inner.queue_id, inner.map_id, inner.game_mode);
}

// Whether what the team builder says holds for this session too.
bool team_builder_vouches_for(const BridgeInner& inner, const Json& session) {
    const auto id = session_game_id(session);
    const auto builder_id = session_game_id(inner.team_builder_session);
    // Two known ids settle it. Otherwise the builder is believed only if the session names no
    // queue itself: a queueId of 7 gives false, a missing one or 0 gives true.
    if (id && builder_id) return *id == *builder_id;
    return session["queueId"].as_i64().value_or(0) <= 0;
}

bool running_game_is_mayhem(const BridgeInner& inner) {
    const auto game_id = inner.gameflow_game_id;
    // The session's facts count only if it describes the running game; one left over from another
    // game has a different id.
    if (game_id && !known_and_equal(game_id, inner.finished_game_id) &&
        known_and_equal(game_id, extract_game_id(inner.gameflow_session)) &&
        is_mayhem(game_facts_of(inner.gameflow_session)))
        return true;

    if (inner.mayhem_draft_context["isMayhem"].as_bool() != true) return false;
    // A draft context without a game id can't be compared, so it is taken at its word.
    if (!inner.mayhem_context_game_id) return true;
    if (known_and_equal(inner.mayhem_context_game_id, inner.finished_game_id)) return false;
    return !known_and_different(game_id, inner.mayhem_context_game_id);
}

}

std::optional<std::int64_t> extract_game_id(const Json& value) {
    // An id that isn't positive doesn't end the search: {"gameId": 0, "id": "77"} gives 77.
    for (const char* pointer : {"/gameData/gameId", "/gameData/gameIdString", "/gameId", "/id"})
        if (auto id = positive(json_i64_or_text(value.at_pointer(pointer)))) return id;
    return {};
}

std::optional<std::int64_t> session_game_id(const Json& session) {
    return positive(json_i64_or_text(session["gameId"]));
}

GameFacts game_facts_of(const Json& session) {
    // Only a missing or non-integer map id falls back to mapId; a 0 that is there stays.
    const auto map = session.at_pointer("/map/id").as_i64();
    return {
        .queue = session.at_pointer("/gameData/queue/id").as_i64().value_or(0),
        .map = map ? *map : session.at_pointer("/gameData/mapId").as_i64().value_or(0),
        .mode = std::string(session.at_pointer("/gameData/gameMode").as_text().value_or("")),
    };
}

bool is_mayhem_queue(std::int64_t queue, std::int64_t map, std::string_view mode) {
    return is_mayhem_queue_id(queue) || map == mayhem_map || is_mayhem_mode(mode);
}

bool session_looks_mayhem(const Json& session) {
    return session["allowSubsetChampionPicks"].as_bool() == true ||
           is_mayhem_queue_id(session["queueId"].as_i64().value_or(0)) ||
           is_mayhem_mode(session["gameMode"].as_text().value_or("")) ||
           !session["teambuilderSubsetChampionIds"].items().empty();
}

bool has_live_champ_select(const BridgeInner& inner) {
    return is_filled_object(inner.champ_select_session) || is_filled_object(inner.team_builder_session);
}

const Json& current_champ_select(const BridgeInner& inner) {
    return is_filled_object(inner.champ_select_session) ? inner.champ_select_session : inner.team_builder_session;
}

GamePhase effective_phase(const BridgeInner& inner) {
    // When a draft begins, the client goes on for a moment with what it said before.
    const GamePhase told = game_phase_named(inner.raw_gameflow_phase);
    // The session outranks the client's word only while that word is from before the draft. A
    // later phase wins even if a session still lies in the record.
    return has_live_champ_select(inner) && is_before_draft(told) ? GamePhase::champ_select : told;
}

std::string effective_phase_word(const BridgeInner& inner) {
    const GamePhase phase = effective_phase(inner);
    // A phase that the program doesn't know is passed on in the client's word instead of being
    // lost.
    return phase == GamePhase::unknown ? inner.raw_gameflow_phase : std::string(game_phase_label(phase));
}

bool is_mayhem_session(const BridgeInner& inner, const Json& session) {
    const auto id = session_game_id(session);
    // Has to be asked first: the evidence below can still speak for Mayhem after the game has
    // finished.
    if (known_and_equal(id, inner.finished_game_id)) return false;
    if (session_looks_mayhem(session)) return true;
    if (known_and_equal(id, extract_game_id(inner.gameflow_session)) &&
        is_mayhem(game_facts_of(inner.gameflow_session)))
        return true;
    if (team_builder_vouches_for(inner, session) &&
        !known_and_equal(session_game_id(inner.team_builder_session), inner.finished_game_id) &&
        session_looks_mayhem(inner.team_builder_session))
        return true;
    // Last, because these facts carry no game id to compare.
    return stored_facts_are_mayhem(inner);
}

bool is_current_session_mayhem(const BridgeInner& inner) {
    if (stored_facts_are_mayhem(inner)) return true;
    const GamePhase phase = effective_phase(inner);
    if (phase == GamePhase::champ_select) {
        const Json& session = current_champ_select(inner);
        // The client can name the phase while neither source has a session; that counts as no.
        return is_filled_object(session) && is_mayhem_session(inner, session);
    }
    return is_loading_or_playing(phase) && running_game_is_mayhem(inner);
}

void clear_game_facts(BridgeInner& inner) {
    inner.game_mode.clear();
    inner.queue_id = 0;
    inner.map_id = 0;
}

// The team builder's session goes too, so a new one must be stored after this call, as
// set_team_builder_session does.
void clear_mayhem_draft_state(BridgeInner& inner) {
    inner.mayhem_draft_context = {};
    inner.mayhem_context_game_id.reset();
    inner.mayhem_overlay_data = {};
    inner.mayhem_session_key.clear();
    inner.mayhem_ocr_panel = {};
    inner.team_builder_session = {};
    inner.teambuilder_pickable_champion_ids.clear();
    inner.teambuilder_subset_champion_ids.clear();
}

// Only prepares the record; storing the session is up to the caller. It must not be a reference to
// the record's own team builder session, which may be cleared before queueId is read.
bool accept_champ_select_session(BridgeInner& inner, const Json& session) {
    // An empty session is accepted without changes, so that a caller can store that the draft is
    // gone.
    if (!is_filled_object(session)) return true;
    const auto id = session_game_id(session);
    if (known_and_equal(id, inner.finished_game_id)) return false;

    if (known_and_different(session_game_id(current_champ_select(inner)), id)) {
        // If gameflow already runs under the new id, the facts may be this game's and stay.
        if (!known_and_equal(inner.gameflow_game_id, id)) clear_game_facts(inner);
        clear_mayhem_draft_state(inner);
    }
    if (const auto queue = session["queueId"].as_i64().value_or(0); queue > 0) {
        // Mode and map belonged to the old queue. With queue 7 and map 12 stored, a session for
        // queue 9 leaves queue 9, map 0 and no mode; with queue 0 stored, the map stays.
        if (inner.queue_id != 0 && inner.queue_id != queue) {
            inner.game_mode.clear();
            inner.map_id = 0;
        }
        inner.queue_id = queue;
    }
    return true;
}

bool set_team_builder_session(BridgeState& state, Json session) {
    auto inner = state.inner.lock();
    if (!accept_champ_select_session(*inner, session)) return false;
    inner->team_builder_session = std::move(session);
    return true;
}

GameFacts current_game_facts(const BridgeState& state) {
    const auto inner = state.inner.lock();
    return {inner->queue_id, inner->map_id, inner->game_mode};
}

bool is_current_session_mayhem(const BridgeState& state) { return is_current_session_mayhem(*state.inner.lock()); }

// The temporary lock lives until the end of the return expression, so the session is copied before
// others can change it.
Json current_champ_select_session(const BridgeState& state) { return current_champ_select(*state.inner.lock()); }

Json latest_champ_select_session(const BridgeState& state) {
    const auto inner = state.inner.lock();
    const Json& session = current_champ_select(*inner);
    return is_filled_object(session) ? session : inner->left_champ_select;
}

bool has_champ_select_session(const BridgeState& state) { return has_live_champ_select(*state.inner.lock()); }

SupportedDraftQueue supported_draft_queue(const BridgeState& state) {
    auto inner = state.inner.lock();
    const Json& session = current_champ_select(*inner);
    if (!is_filled_object(session) || effective_phase(*inner) != GamePhase::champ_select ||
        session["isCustomGame"].as_bool() == true)
        return {};
    const std::int64_t queue = session["queueId"].as_i64().value_or(inner->queue_id);
    // An unadvised queue is still returned, with supported false; the early return above gives
    // queue 0.
    return {has_queue(advised_draft_queues, queue), queue};
}

}
