#include "base/game/live_snapshot.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/numbers.hpp"

namespace tarnivel {

std::optional<double> snapshot_game_time(const Json& snapshot) { return snapshot["gameData"]["gameTime"].as_f64(); }

std::span<const Json> snapshot_all_players(const Json& snapshot) { return snapshot["allPlayers"].items(); }

std::span<const Json> snapshot_events(const Json& snapshot) { return snapshot["events"]["Events"].items(); }

std::string format_game_clock(double seconds) {
    const std::int64_t whole = rounded_i64(std::max(0.0, seconds));
    return fmt::format("{:02}:{:02}", whole / 60, whole % 60);
}

double active_player_move_speed(const Json& snapshot) {
    constexpr double usual = 325, slowest = 100, fastest = 1500;
    constexpr double lasting = 450;  // who is faster won't be for long
    const auto speed = snapshot["activePlayer"]["championStats"]["moveSpeed"].as_f64();
    return speed && *speed >= slowest && *speed <= fastest ? std::min(*speed, lasting) : usual;
}

bool is_resting(const Json& player) {
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"isDead", "dead", "isRecalling", "recalling", "inBase"},
        [&](std::string_view field) { return player[field].as_bool() == true; });
}

bool is_classic_match(const Json& snapshot) {
    const Json& game = snapshot["gameData"];
    return game["mapNumber"].as_i64() == summoners_rift && game["gameMode"].as_text() == "CLASSIC";
}

bool advisor_game_supported(const Json& snapshot) {
    const auto map = snapshot["gameData"]["mapNumber"].as_u64();
    const auto mode = snapshot["gameData"]["gameMode"].as_text();
    if (!mode) return map == summoners_rift;
    return map.value_or(summoners_rift) == summoners_rift && (mode == "CLASSIC" || mode == "PRACTICETOOL");
}

bool is_practice_like_game(const Json& snapshot) {
    const std::size_t players = snapshot_all_players(snapshot).size();
    return advisor_game_supported(snapshot) &&
           (snapshot["gameData"]["gameMode"].as_text() == "PRACTICETOOL" || (players > 0 && players < 10));
}

}
