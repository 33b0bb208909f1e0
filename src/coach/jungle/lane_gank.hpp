#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// What a lane offers to a jungler who thinks of coming: its champions, their state, and the minions.
namespace tarnivel::coach {

// How well the champions of both sides suit a gank, and the minions that the camera counted
struct JungleLaneSetup {
    std::vector<Json> ally_lane_heroes, enemy_lane_heroes;
    std::vector<std::string_view> support_reasons, caution_reasons;  // codes for and against
    std::string_view data_source;                                    // "pack" or "fallback"; empty counts as the latter
    double setup_score = 0, vulnerability_score = 0, escape_penalty = 0;
    bool strong_setup = false;
    double ally_minions = 0, enemy_minions = 0, minion_delta = 0;
    double count_confidence = 0;
};

// One lane in one tick. What wasn't observed has no value, and never speaks against a gank.
struct LaneGankEvidence {
    JungleLaneSetup setup;

    std::optional<double> ally_map_progress;  // along the lane, as the minimap shows the ally
    bool ally_pressing_by_map = false, ally_even_or_better_by_map = false;
    bool camera_lane_matches = false;
    bool ally_pressing_by_camera_minions = false;

    std::optional<bool> teammate_dead, teammate_home;
    std::optional<double> teammate_health_min, teammate_resource_min;  // of those who play there

    bool enemy_alive_known = false;
    std::uint64_t enemy_alive_count = 0, enemy_dead_count = 0;
    std::optional<double> enemy_health_min;  // at most so much, by the health bars that the camera shows
    bool enemy_can_contest() const { return enemy_alive_known && enemy_alive_count > 0; }
};

}
