/*
 * Judges one lane and turns the result into the status shown for it. LaneJudgement weighs the
 * window, the lane's evidence and the jungle plan in a fixed order: countergank, rescue, then an
 * ordinary gank by camera or by map. It yields one of the constant states or nothing, and
 * state_of_lane() fills in the texts and the key for the lane. The judgement keeps nothing between
 * calls.
 */
#include "coach/jungle/gank_states.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "coach/context/status_copy.hpp"
#include "coach/jungle/ally_health.hpp"
#include "coach/jungle/jungler_tracking.hpp"

namespace tarnivel::coach {

namespace {

struct GankState {
    // The part of copy_id before the dot also becomes the state key, so changing it changes how
    // other code recognises the state.
    std::string_view tone, copy_id;
    std::int64_t priority = 9;
    std::string_view urgency = "normal";
};
constexpr GankState counter{"go", "gank_window_counter.{lane}"};
constexpr GankState rescue_go{"go", "gank_window_rescue_go.{lane}", 10, "urgent"};
constexpr GankState rescue_pending{"prepare", "gank_window_rescue_pending.{lane}"};
constexpr GankState map_go{"go", "gank_window_map_go.{lane}", 8};
constexpr GankState camera_go{"go", "gank_window_go.{lane}", 8};
constexpr GankState pending{"prepare", "gank_window_pending.{lane}"};
constexpr GankState skip{"stable", "gank_window_skip.{lane}"};

// Cuts copy_id at the dot and adds the lane: "gank_window_go.{lane}" for "top" gives
// "gank_window_go_top". The copy_id itself is passed on with its placeholder.
GankCandidate state_of_lane(const GankState& state, std::string_view lane) {
    auto [label, options] = status_copy_title_items(state.copy_id, {.lane = lane});
    return {.tone = state.tone,
            .label = std::move(label),
            .short_text = options,
            .detail = options,
            .state_key = fmt::format("{}_{}", state.copy_id.substr(0, state.copy_id.find('.')), lane),
            .urgency = state.urgency,
            .copy_id = state.copy_id,
            .priority = state.priority};
}

// Holds references to the window, the evidence and the champions, so it must not outlive them. The
// plan entry is its own copy.
class LaneJudgement {
public:
    LaneJudgement(const LaneWindowRecord& window, const LaneGankEvidence& lane, const Json& champions,
                  JunglePlanLaneEntry plan)
        : window_(window), lane_(lane), champions_(champions), plan_(std::move(plan)) {}

    // The first match wins. The pointer leads to a constant, so it stays valid after the judgement
    // is gone; null means there is nothing to show.
    const GankState* state() const {
        const bool is_looked_at = window_.camera_on_lane || window_.camera_recently_on_lane;
        if (calls_for_countergank()) return &counter;
        // An alert that is neither a poor rescue nor a possible one falls through to the ordinary
        // judgement.
        if (window_.ally_alert) {
            if (is_poor_rescue()) return is_looked_at ? &skip : &rescue_pending;
            if (can_rescue()) return &rescue_go;
        }
        if (is_looked_at) {
            if (lane_.teammate_is_away()) return &skip;
            // map_allows() refuses while the camera is on the lane, so map_go can come up here
            // only when the camera was there recently.
            return camera_allows() ? &camera_go : map_allows() ? &map_go : &skip;
        }
        // A lane that wasn't looked at isn't skipped; at worst it has no status.
        return map_allows() ? &map_go : gank_window_pending_ready(window_, lane_, plan_) ? &pending : nullptr;
    }

private:
    // One enemy who counts as vulnerable brings exactly these 10 points.
    static constexpr double vulnerable = 10;

    bool is_strong() const { return lane_.setup.strong_setup; }
    bool is_vulnerable() const { return lane_.setup.vulnerability_score >= vulnerable; }
    bool has_both_sides() const { return !lane_.teammate_is_away() && !lane_.enemies_are_dead(); }
    // The plan shifts the permission, not the threshold: 50 with a modifier of 4 counts as 54,
    // enough for 52 but not for 58.
    bool reaches(std::int64_t threshold, std::int64_t permission) const {
        return clamp_round_score(static_cast<double>(permission) + plan_.score_modifier) >= threshold;
    }

    // Their jungler may come, and there is somebody to help.
    bool calls_for_countergank() const {
        constexpr std::uint64_t young_ms = 5000, lasting_ms = 7000;
        if (!has_both_sides() || window_.age_ms < young_ms ||
            !one_of(enemy_jungler_lane_relation(champions_, window_.lane), {"same_side", "mid_adjacent"}))
            return false;
        // A lane the plan discourages needs strong setup or a window of 7000 ms; otherwise the
        // 5000 ms tested above are enough.
        const bool is_worth_it =
            plan_.favors_countergank() || !plan_.discourages_gank() || window_.age_ms >= lasting_ms || is_strong();
        return is_worth_it && (ally_presses_or_suffers() || plan_supports_countergank());
    }

    bool ally_presses_or_suffers() const {
        constexpr double low_health = 0.35, fast_drop = 0.18;
        const auto& alert = window_.ally_alert;
        // Unread health counts as full here, so missing data can't call for help.
        return lane_.ally_pressing_by_map || lane_.ally_pressing_by_camera_minions ||
               (alert && (alert->strong || alert->health_pct <= low_health || alert->drop_pct >= fast_drop)) ||
               lane_.teammates.health.value_or(1) <= low_health;
    }

    bool plan_supports_countergank() const {
        constexpr std::uint64_t favoured_ms = 7000, usual_ms = 8000;
        constexpr double reduced_health = 0.45;
        // With a favouring plan one of the three is enough. Without it, strong setup, 8000 ms and
        // reduced health are needed together.
        if (plan_.favors_countergank()) return window_.age_ms >= favoured_ms || is_strong() || is_vulnerable();
        return is_strong() && window_.age_ms >= usual_ms && lane_.teammates.health.value_or(1) <= reduced_health;
    }

    // Help would cost more than it is worth.
    bool is_poor_rescue() const {
        // Reads the alert without a check, so it may be called only while there is one; the same
        // goes for can_rescue().
        return plan_.discourages_gank() && !window_.ally_alert->strong && !is_strong() && !is_vulnerable();
    }

    bool can_rescue() const {
        constexpr double most_urgency = 24, enough = 58, very_vulnerable = 12;
        if (window_.strong_proximity_source.empty() || !has_both_sides()) return false;
        const AllyHealthAlert& alert = *window_.ally_alert;
        // Poor rescues are sorted out before, so the sum decides just for a discouraged lane with
        // a vulnerability from 10 to below 12. An urgency of 30 counts as 24, and with the 4 a
        // permission of 30 reaches 58.
        return !plan_.discourages_gank() || alert.strong || is_strong() ||
               lane_.setup.vulnerability_score >= very_vulnerable ||
               std::min(alert_score(alert), most_urgency) + static_cast<double>(map_only_gank_permission_score(lane_)) +
                       4 >=
                   enough;
    }

    bool map_allows() const {
        constexpr std::uint64_t least_ms = 7000, long_ms = 9000;
        constexpr double least_score = 34, high_score = 46;
        constexpr std::int64_t easier = 8, least_threshold = 52;
        if (window_.camera_on_lane || window_.age_ms < least_ms || window_.score < least_score || !has_both_sides())
            return false;
        const std::int64_t usual = plan_.map_go_threshold(), permission = map_only_gank_permission_score(lane_);
        const bool is_easy =
            is_vulnerable() && window_.age_ms >= long_ms && window_.score >= high_score && !plan_.discourages_gank();
        // A vulnerable enemy in a long, high-scored window lowers the threshold by 8, but not
        // below 52: 64 becomes 56, and 58 becomes 52. Strong setup isn't needed then.
        if (is_easy) return reaches(std::max(usual - easier, least_threshold), permission);
        return is_strong() && reaches(usual, permission);
    }

    bool camera_allows() const {
        return minions_allow() && enemy_health_allows() && !enemy_escape_blocks_gank(lane_) &&
               reaches(plan_.camera_go_threshold(), camera_gank_permission_score(lane_));
    }

    bool minions_allow() const {
        constexpr double few_behind = -3, many_behind = -5;
        // Uncounted minions don't stand in the way. Being 4 behind is accepted with strong setup
        // alone.
        return !lane_.minions_are_counted() || lane_.setup.minion_delta >= (is_strong() ? many_behind : few_behind);
    }

    bool enemy_health_allows() const {
        constexpr double most_for_strong = 0.82;
        // Unknown health isn't taken for low: it takes strong setup and a known sign of who
        // controls the lane.
        if (!lane_.enemy_health_min) return is_strong() && lane_control_signal_known(lane_);
        return lane_.enemy_health_is_low() || (is_strong() && *lane_.enemy_health_min <= most_for_strong);
    }

    const LaneWindowRecord& window_;
    const LaneGankEvidence& lane_;
    const Json& champions_;
    JunglePlanLaneEntry plan_;
};

}

std::optional<GankCandidate> gank_rescue_state_keys(const LaneWindowRecord& window, const LaneGankEvidence& lane,
                                                    const Json& champions, const JunglePlanLaneBias& plan) {
    const GankState* state = LaneJudgement(window, lane, champions, lane_plan_entry(plan, window.lane)).state();
    return state ? std::optional(state_of_lane(*state, window.lane)) : std::nullopt;
}

// Also serves for closing a gank that was called before, where there is no window to judge.
GankCandidate gank_window_skip_state(std::string_view lane) { return state_of_lane(skip, lane); }

}
