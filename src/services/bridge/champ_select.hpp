#pragma once
#include "base/game/game_phase.hpp"
#include "services/bridge/bridge_state.hpp"

// Which champion-select sessions count, and whether a draft or game is the Mayhem mode. Functions on the record are
// called with its lock held.
namespace tarnivel::bridge {

struct GameFacts {
    std::int64_t queue = 0;
    std::int64_t map = 0;
    std::string mode;
};
GameFacts game_facts_of(const Json& gameflow_session);
GameFacts current_game_facts(const BridgeState& state);  // what counts, from the draft or the game

// The first positive id among the places where the client keeps it; numbers and decimal texts count, floats don't.
std::optional<std::int64_t> extract_game_id(const Json& value);
std::optional<std::int64_t> session_game_id(const Json& session);  // its member gameId alone

inline bool is_filled_object(const Json& value) { return value.is_object() && !value.empty(); }

bool is_mayhem_queue(std::int64_t queue, std::int64_t map, std::string_view mode);
bool session_looks_mayhem(const Json& session);

bool has_live_champ_select(const BridgeInner& inner);
const Json& current_champ_select(const BridgeInner& inner);  // else the team builder's session
// The phase that counts: a live draft goes before what the client says.
GamePhase effective_phase(const BridgeInner& inner);
std::string effective_phase_word(const BridgeInner& inner);  // for documents, in the client's own word

bool is_mayhem_session(const BridgeInner& inner, const Json& session);
bool is_current_session_mayhem(const BridgeInner& inner);

// False for a session of a game that has been left already. Drops what belonged to another game.
bool accept_champ_select_session(BridgeInner& inner, const Json& session);
void clear_mayhem_draft_state(BridgeInner& inner);
void clear_game_facts(BridgeInner& inner);

// On the shared state
bool set_team_builder_session(BridgeState& state, Json session);
bool is_current_session_mayhem(const BridgeState& state);
Json current_champ_select_session(const BridgeState& state);
// For who looks back when the game begins: the client may have taken the session away just before.
Json latest_champ_select_session(const BridgeState& state);
bool has_champ_select_session(const BridgeState& state);

struct SupportedDraftQueue {
    bool supported = false;
    std::int64_t queue = 0;
};
SupportedDraftQueue supported_draft_queue(const BridgeState& state);

}
