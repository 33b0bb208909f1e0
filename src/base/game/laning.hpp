#pragma once
#include <cstdint>
#include <string_view>

// The stages of a match, by its clock
namespace tarnivel {

inline constexpr double laning_ends = 840, late_game_begins = 1500;
inline constexpr std::int64_t laning_ends_ms = 840'000;

constexpr std::string_view match_stage_at(double game_time) {
    return game_time < laning_ends ? "opening" : game_time < late_game_begins ? "mid" : "late";
}

}
