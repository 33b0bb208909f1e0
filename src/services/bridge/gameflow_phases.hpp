#pragma once
#include <string>
#include <string_view>

// The League client's gameflow phases in the groups that matter. Several groups are alike on purpose: each answers
// another question.
namespace tarnivel::bridge {

bool is_lagging_gameflow_phase(std::string_view phase);  // what the client still says when a draft has begun; trims
bool is_post_game_phase(std::string_view phase);         // trims
bool is_in_game_phase(std::string_view phase);           // InProgress, Reconnect; trims
bool is_game_running_phase(std::string_view phase);      // GameStart as well; exact text
bool is_pre_game_phase(std::string_view phase);          // exact text
bool is_match_phase(std::string_view phase);             // from champion select to the game's end; exact text

// The phase that counts. While a champion select is live, the client's lagging phases mean "ChampSelect".
std::string normalize_gameflow_phase(std::string_view phase, bool champ_select_is_live);

}
