#include "services/bridge/gameflow_phases.hpp"
#include "base/core/text.hpp"

namespace tarnivel::bridge {

bool is_lagging_gameflow_phase(std::string_view phase) {
    return one_of(trim(phase), {"", "None", "Lobby", "Unknown", "ReadyCheck", "Matchmaking"});
}

bool is_post_game_phase(std::string_view phase) {
    return one_of(trim(phase), {"EndOfGame", "PreEndOfGame", "WaitingForStats", "TerminatedInError"});
}

bool is_in_game_phase(std::string_view phase) { return one_of(trim(phase), {"InProgress", "Reconnect"}); }

bool is_game_running_phase(std::string_view phase) { return one_of(phase, {"InProgress", "GameStart", "Reconnect"}); }

bool is_pre_game_phase(std::string_view phase) { return one_of(phase, {"ReadyCheck", "Matchmaking", "ChampSelect"}); }

bool is_match_phase(std::string_view phase) { return phase == "ChampSelect" || is_game_running_phase(phase); }

std::string normalize_gameflow_phase(std::string_view phase, bool champ_select_is_live) {
    phase = trim(phase);
    return std::string(champ_select_is_live && is_lagging_gameflow_phase(phase) ? "ChampSelect" : phase);
}

}
