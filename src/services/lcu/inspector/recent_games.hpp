#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/json_fields.hpp"

// A player's match history as the inspector shows it. Histories come in several shapes, depending on who told them.
namespace tarnivel::lcu {

// The games of a history, newest first; each as the player took part in it.
Json summarize_recent_games(const Json& history, std::string_view puuid, std::size_t count);
Json aggregate_recent_games(const Json& games);

// --- Readers for one game ---

// The game in an entry of a history, which may hold it as text.
struct MatchGameView {
    const Json& operator*() const { return in_entry ? *in_entry : parsed; }
    const Json* in_entry = nullptr;
    Json parsed;
};
MatchGameView match_game_view(const Json& entry);

const Json* find_participant(const Json& game, std::string_view puuid);

enum class Outcome : std::uint8_t { unknown, win, loss };
Outcome participant_outcome(const Json& participant);

}
