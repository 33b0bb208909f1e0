#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::sidecar {

// "ally", "enemy" or "unknown" by champion
using ChampionTeams = std::map<std::string, std::string, std::less<>>;

// One icon on the minimap as the coach reads it, with its team and under one name for each member. Null for those that
// were only estimated, and for those that tell neither who nor where.
Json minimap_champion_entry(const Json& icon, const ChampionTeams& teams);

}
