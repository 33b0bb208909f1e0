#pragma once

// What it takes to fight beside somebody of one's own lane
namespace tarnivel::coach {

inline constexpr double enough_health = 0.55;  // of the full health

// In map units. Of 58 looks at pairs in the bottom lane, 41 found them within 960 and only 5 more within 1,440.
inline constexpr double side_by_side = 1200;

}
