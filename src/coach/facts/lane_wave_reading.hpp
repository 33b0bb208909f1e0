#pragma once
#include <optional>
#include <set>
#include <string_view>
#include <tuple>
#include <vector>
#include "base/game/live_match.hpp"

// Where the minions of a lane meet, by what the minimap shows of them. Progress along a lane goes from 0 at the
// player's own base to 1 at the enemy's.
namespace tarnivel::coach {

// {team, lane, tier} of the turrets before the bases: {"ORDER", "TOP", "outer"}
using StandingTurrets = std::set<std::tuple<std::string_view, std::string_view, std::string_view>>;
std::optional<StandingTurrets> standing_turrets(const LiveMatch& match);  // none when an event can't be read

struct LaneWaveReading {
    enum class At { none, ally_turret, enemy_turret };

    std::optional<double> meet;
    std::optional<std::uint64_t> frame_age_ms;
    std::string_view source = "none", push = "unknown";  // "ally", "enemy" or "even"
    bool both_fronts = false, is_available = false;
    At at = At::none;
    std::string_view turret;              // its tier: "OUTER_TURRET", …
    std::vector<std::string_view> codes;  // why it can't be read, or what is missing of it
};
struct LaneOfTeam {
    std::string_view lane, team;
};
LaneWaveReading lane_wave_reading(const Json& evidence, const LaneOfTeam& lane,
                                  const std::optional<StandingTurrets>& turrets);

std::string_view push_class(double progress);
// The minions that the minimap shows of a lane, as the player's team sees them
const Json& wave_sample(const Json& evidence, const LaneOfTeam& lane);

}
