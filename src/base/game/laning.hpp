#pragma once

namespace tarnivel {

inline constexpr double laning_ends = 840;  // game time

}
