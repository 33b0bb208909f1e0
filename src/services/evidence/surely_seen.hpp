#pragma once

namespace tarnivel::evidence {

// The confidence from which on it counts what was recognised on the screen: bars of health, portraits and minions.
inline constexpr double surely_seen = 0.65;

}
