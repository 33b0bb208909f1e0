#pragma once
#include <map>
#include <string>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// The inhibitors of a team that lie in ruins, by their lanes ("top", "mid" and "bot"), and in how many seconds each
// stands again
std::map<std::string, double> fallen_inhibitors(const LiveMatch& match, Team owner, double game_time);

}
