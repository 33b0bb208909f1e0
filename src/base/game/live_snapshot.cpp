/*
 * Takes single parts straight from the raw document, the lists as spans into it that last no
 * longer than it does.
 */
#include "base/game/live_snapshot.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/numbers.hpp"

namespace tarnivel {

std::optional<double> snapshot_game_time(const Json& snapshot) { return snapshot["gameData"]["gameTime"].as_f64(); }

std::span<const Json> snapshot_all_players(const Json& snapshot) { return snapshot["allPlayers"].items(); }

std::span<const Json> snapshot_events(const Json& snapshot) { return snapshot["events"]["Events"].items(); }

std::string format_game_clock(double seconds) {
    // Times below 0 show as 00:00, and minutes run on past the hour: 3725 seconds give 62:05.
    const std::int64_t whole = rounded_i64(std::max(0.0, seconds));
    return fmt::format("{:02}:{:02}", whole / 60, whole % 60);
}

bool is_classic_match(const Json& snapshot) {
    const Json& game = snapshot["gameData"];
    return game["mapNumber"].as_i64() == summoners_rift && game["gameMode"].as_text() == "CLASSIC";
}

}
