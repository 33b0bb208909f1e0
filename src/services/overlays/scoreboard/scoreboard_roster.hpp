#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

namespace tarnivel::overlays {

// An enemy as the scoreboard and the chat know him
struct ScoreboardRosterEntry {
    std::string champion;
    std::string_view position;         // "TOP" … "SUPPORT"; empty when it isn't known
    std::vector<std::string> aliases;  // what the chat may call him
    std::optional<bool> has_flash;     // nothing while his spells aren't known
};

// In the order of the scoreboard's rows, those without a position last. `enemy_lanes` is who plays where, by
// role. Empty when it isn't clear who the enemies are.
std::vector<ScoreboardRosterEntry> build_scoreboard_roster(const LiveMatch& match, const Json& enemy_lanes);

// The enemy of the row, by its role: another one who isn't placed yet moves nobody up. None without one.
const ScoreboardRosterEntry* enemy_in_row(const std::vector<ScoreboardRosterEntry>& roster, int row);

}
