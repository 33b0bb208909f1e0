#pragma once
#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"

// What all reports on the coach's teaching have in common.
namespace tarnivel::coach {

// In seconds; nothing for what can't be a moment of a match
inline std::optional<double> reported_game_time(const Json& value) {
    constexpr double longest_match = 14'400;
    const auto time = value.as_f64();
    return time && *time >= 0 && *time < longest_match ? time : std::nullopt;
}

// Milliseconds since 1970, as a page can tell them
inline std::optional<std::uint64_t> reported_time_ms(const Json& value) {
    constexpr std::uint64_t largest = 9'007'199'254'740'991;
    const auto time = value.as_u64();
    return time && *time >= 1 && *time <= largest ? time : std::nullopt;
}

// While the game loads, there is neither a time nor a level.
inline bool is_of_loading_screen(const Json& report) {
    return report["moment"].as_text() == "loading" && report["gameTime"].is_null() && report["level"].is_null();
}

// "07:05"; minutes go beyond 60.
inline std::string minutes_and_seconds(const Json& game_time) {
    constexpr double largest = 1e15;
    const auto seconds = static_cast<std::uint64_t>(std::clamp(game_time.as_f64().value_or(0), 0.0, largest));
    return fmt::format("{:02}:{:02}", seconds / 60, seconds % 60);
}

}
