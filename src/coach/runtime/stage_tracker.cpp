/*
 * Keeps track of which stage the coach's tick has reached and since when, so that a watcher can
 * report a stall and decide on a restart. dispatch opens a tick, mark_stage moves it on, and
 * complete or mark_restarted closes it. Stalls are measured from the start of the stage, not of
 * the tick, so a long tick that keeps moving isn't one. Restarts are counted until a tick
 * completes.
 */
#include "coach/runtime/stage_tracker.hpp"
#include <algorithm>
#include <array>
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t stalled_after_ms = 12'000;
constexpr std::uint64_t report_every_ms = 30'000;
constexpr std::uint64_t restart_after_ms = 45'000;
constexpr std::uint64_t restart_every_ms = 60'000;
constexpr std::uint64_t most_restarts = 3;

// The tracker stores a position in this list instead of the text. A new stage must be added here,
// or snapshots call it "unknown".
constexpr std::array<std::string_view, 24> stages{"",
                                                  "tick_restarted",
                                                  "tick_dispatch",
                                                  "phase_gate",
                                                  "heartbeat",
                                                  "live_client_fetch",
                                                  "live_client_snapshot_ready",
                                                  "economy_overlay_emit",
                                                  "mainline_phase_emit",
                                                  "lcu_context_build",
                                                  "ai_feature_policy_refresh",
                                                  "status_guidance",
                                                  "quest_runtime_emit",
                                                  "mainline_update",
                                                  "teamfight_profile",
                                                  "trigger_selection",
                                                  "strategic_tip_gate",
                                                  "teamfight_taskbar",
                                                  "realtime_tip_payload_build",
                                                  "realtime_tip_request_dispatch",
                                                  "tick_complete",
                                                  "tick_error",
                                                  "tick_panic",
                                                  "tick_timeout"};

}

void CoachTickStageTracker::set_stage(std::string_view stage, std::uint64_t now) {
    stage_started_at_ms_ = now;
    const auto found = std::ranges::find(stages, stage);
    // 255 lies outside the 24 entries and marks a name that isn't listed.
    stage_ = found == stages.end() ? std::uint8_t{255} : static_cast<std::uint8_t>(found - stages.begin());
    // Each stage has its own stall reports, so the first stall in a new stage is reported without
    // waiting for the interval.
    last_stall_report_ms_ = 0;
    suppressed_stall_reports_ = 0;
}

void CoachTickStageTracker::dispatch(std::uint64_t now) {
    dispatched_at_ms_ = now;
    in_progress_ = true;
    // The empty load clears the figures of the tick before.
    mark_stage("tick_dispatch", now, {});
}

void CoachTickStageTracker::mark_stage(std::string_view stage, std::uint64_t now, Load load) {
    set_stage(stage, now);
    game_time_ = load.game_time;
    raw_event_count_ = load.raw_event_count;
    player_count_ = load.player_count;
}

void CoachTickStageTracker::complete(std::string_view stage, std::uint64_t now) {
    in_progress_ = false;
    set_stage(stage, now);
    // A completed tick gives the full number of restarts back; the limit is for restarts in a row.
    restarts_ = 0;
}

std::uint64_t CoachTickStageTracker::mark_restarted(std::uint64_t now) {
    last_restart_ms_ = now;
    dispatched_at_ms_ = 0;
    // Until the next dispatch there is no tick to watch, so neither a stall nor another restart
    // can come from this one.
    in_progress_ = false;
    set_stage("tick_restarted", now);
    return ++restarts_;
}

CoachTickStageTracker::Snapshot CoachTickStageTracker::snapshot(std::uint64_t now) const {
    // Read once, so that the bounds check and the lookup use the same value even if the stage
    // changes in between.
    const std::uint8_t stage = stage_;
    return {.stage = stage < stages.size() ? stages[stage] : "unknown",
            .stage_age_ms = ms_since(stage_started_at_ms_, now),
            .tick_age_ms = ms_since(dispatched_at_ms_, now),
            .game_time = game_time_,
            .raw_event_count = raw_event_count_,
            .player_count = player_count_,
            .suppressed = suppressed_stall_reports_};
}

// Returns a report when one is due. For a stage begun at 100000 ms the first can come at 112000;
// checks in the next 30 seconds are merely counted, and the following report carries their number.
std::optional<CoachTickStageTracker::Snapshot> CoachTickStageTracker::check_stall(std::uint64_t now, bool in_game) {
    if (!in_game || !in_progress_ || ms_since(stage_started_at_ms_, now) < stalled_after_ms) {
        last_stall_report_ms_ = 0;
        suppressed_stall_reports_ = 0;
        return {};
    }
    const std::uint64_t last = last_stall_report_ms_;
    // Zero stands for no report yet, which lets the first one through at once.
    if (last != 0 && !has_passed(last, now, report_every_ms)) {
        ++suppressed_stall_reports_;
        return {};
    }
    Snapshot report = snapshot(now);
    // Read and cleared in one step, so that no count is lost between the two.
    report.suppressed = suppressed_stall_reports_.exchange(0);
    last_stall_report_ms_ = now;
    return report;
}

// A stage begun at 100000 ms may be restarted from 145000 on. After that, the next restart has to
// wait out both its own stage's 45 seconds and the minute since the last restart, and after three
// in a row there are no more until a tick completes.
bool CoachTickStageTracker::should_restart(std::uint64_t now, bool in_game) const {
    return in_game && in_progress_ && ms_since(stage_started_at_ms_, now) >= restart_after_ms &&
           restarts_ < most_restarts && (last_restart_ms_ == 0 || has_passed(last_restart_ms_, now, restart_every_ms));
}

}
