#pragma once
#include "base/game/live_match.hpp"

namespace tarnivel {

// How many map units an own player walks in a second, by his boots, and what an enemy is trusted with
double assumed_move_speed(const LivePlayer& player);
inline constexpr double enemy_move_speed = 390;

}
