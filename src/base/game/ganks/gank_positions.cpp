#include "base/game/ganks/gank_positions.hpp"
#include <algorithm>
#include "base/game/match_fields.hpp"

namespace tarnivel {

namespace {

std::string_view lane_of_position(std::string_view position) {
    if (position == "TOP") return "top";
    if (position == "MIDDLE") return "mid";
    return one_of(position, {"BOTTOM", "UTILITY"}) ? "bot" : std::string_view();
}

std::string_view lane_of_old_record(std::string_view lane) {
    if (lane == "TOP") return "top";
    if (one_of(lane, {"MIDDLE", "MID"})) return "mid";
    return one_of(lane, {"BOTTOM", "BOT"}) ? "bot" : std::string_view();
}

// Only a clear lead counts: a player who was seen in two lanes as often belongs to neither.
std::string_view lane_seen_most(const LaneCounts& seen) {
    constexpr std::int64_t enough = 2;
    const auto most = std::ranges::max_element(seen);
    if (*most < enough || std::ranges::count(seen, *most) > 1) return {};
    return gank_lanes[static_cast<std::size_t>(most - seen.begin())];
}

}

std::string_view laner_position(const Json& participant) {
    const std::string_view team_position = text_of(participant_stat(participant, "teamPosition"));
    const std::string_view official =
        team_position.empty() ? text_of(participant_stat(participant, "individualPosition")) : team_position;
    if (!lane_of_position(official).empty()) return official;

    const Json& old = participant["timeline"];
    const std::string_view role = text_of(old["role"]), lane = lane_of_old_record(text_of(old["lane"]));
    if (one_of(role, {"SUPPORT", "DUO_SUPPORT"})) return "UTILITY";
    if (lane == "top") return "TOP";
    if (lane == "mid") return "MIDDLE";
    return lane == "bot" && one_of(role, {"DUO_CARRY", "CARRY"}) ? "BOTTOM" : "UNKNOWN";
}

AssignedLane assigned_lane(const Json& participant, bool is_jungler, const LaneCounts& seen) {
    const auto official = lane_of_position(text_of(participant_stat(participant, "teamPosition")));
    if (!official.empty()) return {official, "official_team_position"};
    if (is_jungler) return {};
    if (const auto lane = lane_seen_most(seen); !lane.empty()) return {lane, "minute_position_estimate_2_to_5"};
    const auto old = lane_of_old_record(text_of(participant["timeline"]["lane"]));
    return old.empty() ? AssignedLane() : AssignedLane{old, "legacy_timeline_lane"};
}

}
