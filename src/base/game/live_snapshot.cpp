#include "base/game/live_snapshot.hpp"

namespace tarnivel {

std::optional<double> snapshot_game_time(const Json& snapshot) { return snapshot["gameData"]["gameTime"].as_f64(); }

std::span<const Json> snapshot_all_players(const Json& snapshot) { return snapshot["allPlayers"].items(); }

std::span<const Json> snapshot_events(const Json& snapshot) { return snapshot["events"]["Events"].items(); }

}
