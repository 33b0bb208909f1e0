#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "services/lcu/client_link.hpp"

// The one place where a phase or session that the client reports is compared with the stored one, stored, and told to
// everybody.
namespace tarnivel::lcu {

bool begins_another_match(GamePhase phase);  // the last match's results are out of date

// While this holds, the client is also asked for its champion select.
bool wants_champ_select_probe(bool has_champ_select, GamePhase phase);

// The roads on which phases come, in the client's own word: events, which are announced each time, and polls, which are
// when something changed.
void observe_gameflow_phase_ws(ClientLink& link, const std::string& word);
bool observe_gameflow_phase_http(ClientLink& link, const std::string& word, std::string_view reason);

bool store_gameflow_session(ClientLink& link, Json session);  // whether it differs from the stored one

void emit_gameflow_phase(ClientLink& link, const std::string& word);

// A champion select that was stored before the player went into or out of a match is over. True when that is so.
bool clear_stale_champ_select_on_transition(ClientLink& link, bool has_champ_select, GamePhase old_phase,
                                            GamePhase phase);

// The notice that the game's fullscreen mode hides it from the program holds for one match. Whether it ends now, with
// the game id that it was noted for.
bool ends_fullscreen_notice(const PhaseChange& change, std::optional<std::int64_t> notice_game_id,
                            std::optional<std::int64_t> current_game_id);

}
