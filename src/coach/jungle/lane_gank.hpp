#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "coach/facts/lane_positions.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "coach/jungle/lane_plan.hpp"
#include "coach/jungle/lane_windows.hpp"
#include "services/evidence/surely_seen.hpp"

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

inline constexpr double worn_down = 0.72;  // of the full health: who has no more can be killed by a gank

// One lane in one tick. What wasn't observed has no value, and never speaks against a gank.
struct LaneGankEvidence {
    JungleLaneSetup setup;

    // The allies who play there
    AllyLaneUnits teammates;
    LaneAllies teammates_seen;
    std::optional<double> ally_map_progress;  // along the lane, as the minimap shows one of them
    bool ally_pressing_by_map = false, ally_even_or_better_by_map = false;
    bool ally_pressing_by_camera_minions = false;
    bool camera_lane_matches = false;

    // The enemies
    bool enemy_alive_known = false;
    std::uint64_t enemy_alive_count = 0, enemy_dead_count = 0;
    std::optional<double> enemy_health_min;  // they have at most so much, by the health bars that the camera shows

    bool teammate_is_away() const { return teammates.any_dead.value_or(false) || teammates_seen.at_home; }
    bool enemy_can_contest() const { return enemy_alive_known && enemy_alive_count > 0; }
    bool enemies_are_dead() const { return enemy_alive_known && enemy_alive_count == 0; }
    bool enemy_health_is_low() const { return enemy_health_min.value_or(1) <= worn_down; }
    bool minions_are_counted() const { return setup.count_confidence >= evidence::surely_seen; }
};

// Whether those who play the lane can back the jungler at a monster near it
bool objective_risk_blocked(const LaneGankEvidence& lane);
bool objective_support_ready(const LaneGankEvidence& lane);
bool objective_even_or_better_verified(const LaneGankEvidence& lane);

// How much speaks for a gank, from 0 to 100: by the minimap alone, and with what the camera shows
std::int64_t clamp_round_score(double score);
double health_risk_adjustment(const LaneGankEvidence& lane);
std::int64_t map_only_gank_permission_score(const LaneGankEvidence& lane);
std::int64_t camera_gank_permission_score(const LaneGankEvidence& lane);

bool lane_control_signal_known(const LaneGankEvidence& lane);
bool enemy_escape_blocks_gank(const LaneGankEvidence& lane);

// Whether a window that isn't sure yet may be shown, and whether the camera's evidence would then be enough
bool gank_window_pending_ready(const LaneWindowRecord& window, const LaneGankEvidence& lane,
                               const JunglePlanLaneEntry& plan);
bool pending_window_camera_go(const LaneWindowRecord& window, const LaneGankEvidence& lane,
                              const JunglePlanLaneBias& plan);

Json lane_setup_json(const JungleLaneSetup& setup);
Json lane_gank_evidence_json(const LaneGankEvidence& lane);

struct LaneGanks {
    LaneGankEvidence top, mid, bot;
};
const LaneGankEvidence& lane_evidence_for(const LaneGanks& lanes, std::string_view lane);  // else of the middle

}
