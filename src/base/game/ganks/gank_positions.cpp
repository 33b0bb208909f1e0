/*
 * Decides a player's position and lane from what the match says, taking the most direct source
 * first. laner_position falls back on the old timeline's role and lane; assigned_lane can also use
 * the minutes counted in each lane, and tells which source it used.
 */
#include "base/game/ganks/gank_positions.hpp"
#include <algorithm>
#include "base/game/lane_roles.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel {

namespace {

// By the position or lane that a match gives
std::string_view lane_of(const Json& told) { return role_lane_word(text_of(told)).value_or(""); }

// Only a clear lead counts: a player who was seen in two lanes as often belongs to neither.
std::string_view lane_seen_most(const LaneCounts& seen) {
    constexpr std::int64_t enough = 2;
    const auto most = std::ranges::max_element(seen);
    // Counts of {2, 1, 0} give top; {1, 0, 0} is too little, and {3, 3, 0} is a tie.
    if (*most < enough || std::ranges::count(seen, *most) > 1) return {};
    return gank_lanes[static_cast<std::size_t>(most - seen.begin())];
}

}

std::string_view laner_position(const Json& participant) {
    const Json& team_position = participant_stat(participant, "teamPosition");
    // individualPosition steps in only for an empty teamPosition, not for one that names no lane.
    const Json& official =
        text_of(team_position).empty() ? participant_stat(participant, "individualPosition") : team_position;
    if (!lane_of(official).empty()) return text_of(official);

    const Json& old = participant["timeline"];
    const std::string_view role = text_of(old["role"]), lane = lane_of(old["lane"]);
    // Tested before the lanes, because a support's role settles his position whatever lane is
    // given.
    if (one_of(role, {"SUPPORT", "DUO_SUPPORT"})) return "UTILITY";
    if (lane == "top") return "TOP";
    if (lane == "mid") return "MIDDLE";
    // Two players share the bottom lane, so the lane without a carry's role leaves the position
    // open.
    return lane == "bot" && one_of(role, {"DUO_CARRY", "CARRY"}) ? "BOTTOM" : "UNKNOWN";
}

AssignedLane assigned_lane(const Json& participant, bool is_jungler, const LaneCounts& seen) {
    const auto official = lane_of(participant_stat(participant, "teamPosition"));
    if (!official.empty()) return {official, "official_team_position"};
    // Neither the early minutes nor the old lane are asked about a jungler.
    if (is_jungler) return {};
    if (const auto lane = lane_seen_most(seen); !lane.empty()) return {lane, "minute_position_estimate_2_to_5"};
    const auto old = lane_of(participant["timeline"]["lane"]);
    return old.empty() ? AssignedLane() : AssignedLane{old, "legacy_timeline_lane"};
}

}
