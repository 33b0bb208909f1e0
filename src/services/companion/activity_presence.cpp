/*
 * Judges from idle times whether the user has gone quiet, and returns what the caller should do
 * about it. `observe_idle` is meant to be called repeatedly and does the measuring, while the
 * other methods report single events such as output, leaving or returning. The flags and the start
 * of an absence hold the facts, and `settle` derives the status from them. There is no clock
 * inside: each caller passes the current time.
 */
#include "services/companion/activity_presence.hpp"
#include <algorithm>
#include <array>
#include "base/core/numbers.hpp"

namespace tarnivel::companion {

namespace {

// Half a minute, 10 minutes, 20 minutes and 10 minutes. The pause limit must stay above the idle
// limit: `observe_idle` tests it first, and otherwise idleness would never be reported before a
// pause.
constexpr std::uint64_t between_checks_ms = 30'000, idle_after_ms = 600'000, pause_after_ms = 1'200'000,
                        long_absence_ms = 600'000;

}

// The texts are indexed by the enum's value and must keep its order.
std::string_view ActivityPresence::to_text(Action action) {
    constexpr std::array<std::string_view, 4> texts{"none", "report_idle", "auto_pause_idle", "auto_pause_away_return"};
    return texts[static_cast<std::size_t>(action)];
}

void ActivityPresence::count(Change change, std::string_view default_reason) {
    change_count_ += 1;
    last_change_ = {clip_text_or_default(change.reason, default_reason), change.now_ms};
}

// A pause outranks an absence, and both outrank being active. `idle_reported` never comes from
// here but from `take` and `observe_idle`, so after a return the status is plain monitoring until
// the next check.
void ActivityPresence::settle() {
    status_ = idle_paused_     ? Status::paused
              : away_since_ms_ ? Status::away
              : active_        ? Status::monitoring
                               : Status::inactive;
}

void ActivityPresence::set_companion_active(bool active, Change change) {
    if (active == active_) return;
    active_ = active;
    // Measurements from before the switch say nothing about the time after it.
    system_idle_ms_ = output_idle_ms_ = effective_idle_ms_ = next_check_at_ms_ = {};
    if (active) {
        idle_reported_ = idle_paused_ = false;
        // Being switched on counts as output, so the idle time starts at 0 and a long silence
        // before can't cause a pause at once.
        output_idle_ms_ = 0;
        last_output_at_ms_ = change.now_ms;
        last_output_reason_ = "activity_presence_started";
        // A pause survives being switched off, together with its reported flag, so the status
        // still says paused.
        next_check_at_ms_ = change.now_ms + between_checks_ms;
    } else if (!idle_paused_) {
        idle_reported_ = false;
    }
    settle();
    count(change, "companion_activity_changed");
}

// The time of the output is kept even while inactive, but only an active companion has its idle
// state and pause reset by it.
void ActivityPresence::note_output_end(Change change) {
    last_output_at_ms_ = change.now_ms;
    last_output_reason_ = clip_text_or_default(change.reason, "companion_output_ended");
    if (active_) {
        output_idle_ms_ = 0;
        // The effective time is the smaller of the two idle times, so it is 0 now if the system's
        // is known, and unknown otherwise.
        effective_idle_ms_ = system_idle_ms_ ? std::optional<std::uint64_t>(0) : std::nullopt;
        idle_reported_ = idle_paused_ = false;
        if (!away_since_ms_) next_check_at_ms_ = change.now_ms + between_checks_ms;
        settle();
    }
    count({"companion_output_activity_recorded", change.now_ms});
}

// The next check was dropped when idleness caused the pause, so the next observation then measures
// without delay.
void ActivityPresence::clear_pause(Change change) {
    if (!idle_paused_) return;
    idle_reported_ = idle_paused_ = false;
    settle();
    count(change, "activity_pause_cleared");
}

void ActivityPresence::leave(std::string_view why, std::uint64_t now_ms) {
    if (away_since_ms_) return;
    away_since_ms_ = now_ms;
    away_reason_ = clip_text_or_default(why, "desktop_session_not_interactive");
    effective_idle_ms_.reset();
    settle();
    count({away_reason_, now_ms});
}

// Having left at 1,000,000 and returned at 1,600,000 makes 600,000 ms, just long enough for true;
// one millisecond less gives false. The pause itself is left to the caller, through
// `pause_after_absence`.
bool ActivityPresence::come_back(std::uint64_t now_ms) {
    if (!away_since_ms_) return false;
    last_absence_ms_ = ms_since(*away_since_ms_, now_ms);
    returned_at_ms_ = now_ms;
    away_since_ms_.reset();
    away_reason_.clear();
    settle();
    count({"activity_presence_returned", now_ms});
    return *last_absence_ms_ >= long_absence_ms;
}

ActivityPresence::Action ActivityPresence::observe_idle(std::optional<std::uint64_t> system_idle_ms, Change change) {
    // An observation updates the reason and time but not the count, since it needn't change
    // anything.
    last_change_ = {clip_text_or_default(change.reason, "activity_presence_observation"), change.now_ms};
    if (!active_ || away_since_ms_) {
        system_idle_ms_ = next_check_at_ms_ = {};
        return Action::none;
    }
    system_idle_ms_ = system_idle_ms;
    // Observations that come before the next check is due only store the system's idle time;
    // thresholds aren't tested.
    if (next_check_at_ms_ && pause_lasts(*next_check_at_ms_, change.now_ms, between_checks_ms)) return Action::none;
    next_check_at_ms_ = change.now_ms + between_checks_ms;
    output_idle_ms_ = {};
    if (last_output_at_ms_) output_idle_ms_ = ms_since(*last_output_at_ms_, change.now_ms);
    effective_idle_ms_ = {};
    // The user counts as idle only since the later of his last input and the last output: 900,000
    // and 700,000 ms give 700,000, which is reported but doesn't pause.
    if (system_idle_ms_ && output_idle_ms_) effective_idle_ms_ = std::min(*system_idle_ms_, *output_idle_ms_);

    // An unknown time counts as 0 and so never triggers an action.
    const std::uint64_t idle_ms = effective_idle_ms_.value_or(0);
    if (idle_ms >= pause_after_ms) return take(Action::auto_pause_idle, change.now_ms);
    if (idle_ms >= idle_after_ms) {
        // Reported once per idle spell; the flag falls when the time drops below the limit again.
        if (!idle_reported_) return take(Action::report_idle, change.now_ms);
        status_ = Status::idle_reported;
        return Action::none;
    }
    idle_reported_ = false;
    // Only a known short time proves that the user is back, so an unknown one leaves the pause in
    // force.
    if (effective_idle_ms_) idle_paused_ = false;
    status_ = Status::monitoring;
    return Action::none;
}

// Also marks idleness as reported when it pauses, so no separate report follows for the same
// spell.
ActivityPresence::Action ActivityPresence::take(Action action, std::uint64_t now_ms) {
    last_action_ = action;
    last_action_at_ms_ = now_ms;
    idle_reported_ = true;
    change_count_ += 1;
    if (action == Action::report_idle) {
        report_count_ += 1;
        status_ = Status::idle_reported;
    } else {
        idle_paused_ = true;
        pause_count_ += 1;
        // With no check pending, the next observation is evaluated at once.
        next_check_at_ms_.reset();
        status_ = Status::paused;
    }
    return action;
}

// The status texts are indexed by the enum's value and must keep its order.
Json ActivityPresence::to_json() const {
    constexpr std::array<std::string_view, 5> statuses{"inactive", "monitoring", "idle_reported", "away", "paused"};
    return Json::object({{"schemaVersion", "tarnivel_companion_activity_presence_v1"},
                         {"status", statuses[static_cast<std::size_t>(status_)]},
                         {"companionActive", active_},
                         {"pollingActive", active_},
                         {"pollIntervalMs", between_checks_ms},
                         {"reportThresholdMs", idle_after_ms},
                         {"autoPauseThresholdMs", pause_after_ms},
                         {"returnPauseThresholdMs", long_absence_ms},
                         {"systemIdleMs", system_idle_ms_},
                         {"companionOutputIdleMs", output_idle_ms_},
                         {"effectiveIdleMs", effective_idle_ms_},
                         {"lastCompanionOutputAtMs", last_output_at_ms_},
                         {"lastCompanionOutputReason", last_output_reason_},
                         {"idleReported", idle_reported_},
                         {"idlePaused", idle_paused_},
                         {"idleReportCount", report_count_},
                         {"autoPauseCount", pause_count_},
                         {"awayStartedAtMs", away_since_ms_},
                         {"awayReason", away_reason_},
                         {"lastReturnedAtMs", returned_at_ms_},
                         {"lastAwayDurationMs", last_absence_ms_},
                         {"nextCheckAtMs", next_check_at_ms_},
                         {"lastAction", to_text(last_action_)},
                         {"lastActionAtMs", last_action_at_ms_},
                         {"lastTransitionReason", last_change_.reason},
                         {"transitionCount", change_count_},
                         {"updatedAtMs", last_change_.at_ms}});
}

}
