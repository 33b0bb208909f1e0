#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "coach/context/tick_view.hpp"

// What the backend is told of a match when it is asked about fights: who plays whom, and how both teams stand.
namespace tarnivel::coach {

Json build_quest_knowledge_context(const TickView& tick, std::optional<std::int64_t> game_id);
// Of that, what hardly changes in a match: {gameId, role, champion, assignments}
Json build_quest_match_up(const TickView& tick, std::optional<std::int64_t> game_id);

// A moment in which several players come together, or fight already
struct TeamfightWindow {
    std::string kind, dedupe_key;
    std::string target_objective;  // empty when it is about none
    double game_time = 0;          // seconds
    double power_lead = 0;         // of the player's team
    std::int64_t kill_count = 0;
};
// The same, and what kind of fight it is. The profile says what the player is there for in fights.
Json detect_teamfight_windows(const TickView& tick, const TeamfightWindow& window, const Json& teamfight_profile,
                              std::optional<std::int64_t> game_id);

}
