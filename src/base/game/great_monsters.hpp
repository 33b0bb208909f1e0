#pragma once

// The great monsters of Summoner's Rift, in game seconds. When a season changes them, this is the place.
namespace tarnivel::great_monsters {

struct Coming {
    double appears = 0;  // for the first time
    double returns = 0;  // so long after it was killed
    double leaves = 0;   // if nobody has killed it
};
inline constexpr Coming dragon{.appears = 300, .returns = 300};
inline constexpr Coming elder{.returns = 360};  // in the dragon's place, once a team has its soul
inline constexpr Coming grubs{.appears = 480, .leaves = 885};
inline constexpr Coming herald{.appears = 900, .leaves = 1185};
inline constexpr Coming baron{.appears = 1200, .returns = 360};

inline constexpr int all_grubs = 3;
inline constexpr int dragons_for_soul = 4;               // of one team
inline constexpr int soul_point = dragons_for_soul - 1;  // the next one gives it

}
