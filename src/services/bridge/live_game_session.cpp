#include "services/bridge/live_game_session.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "services/bridge/lost_match.hpp"

namespace tarnivel::bridge {

namespace {

constexpr std::uint64_t clock_stall_ms = 5'999;
constexpr std::uint64_t pending_limit_ms = 19'999;
constexpr std::uint64_t return_limit_ms = 600'000;  // to start the client, sign in and load the game once more
constexpr std::string_view told_by_client = "authoritative_phase", not_resumed = "not_resumed";

// A player who queues or drafts has left the match before.
bool leads_to_another_match(GamePhase phase) { return is_queueing(phase) || phase == GamePhase::champ_select; }

bool is_running(const LiveGameSessionTracker& tracker) { return tracker.active && !tracker.ended; }

void start(LiveGameSessionTracker& tracker, GamePhase phase, std::optional<std::int64_t> game_id) {
    tracker.active = true;
    tracker.ended = false;
    tracker.game_id = game_id;
    tracker.phase = phase;
    tracker.pending_since.reset();
    tracker.last_progress_at.reset();
    tracker.last_game_time.reset();
    tracker.roster.reset();
    tracker.live_confirmed = false;
    tracker.saw_pregame = false;
    tracker.failure_count = 0;
}

bool ends_in_silence(std::string_view reason) {
    return one_of(reason, {"clock_stalled", "pending_timeout", "live_client_failed_twice"});
}
bool is_lost(const LiveGameSessionTracker& tracker) {
    return tracker.ended && ends_in_silence(tracker.end_reason.value_or(""));
}

void stop(LiveGameSessionTracker& tracker, std::string_view reason, GamePhase phase) {
    tracker.active = false;
    tracker.ended = true;
    tracker.pending_since.reset();
    tracker.end_phase = phase;
    tracker.end_reason = reason;
}

void count_end(LiveGameSessionTracker& tracker) {
    if (tracker.ended_count < UINT64_MAX) ++tracker.ended_count;
}

void end(LiveGameSessionTracker& tracker, std::string_view reason, GamePhase phase) {
    if (!is_running(tracker)) return;
    stop(tracker, reason, phase);
    count_end(tracker);
}

// Neither the client nor the game tells of the match any more. From now on it waits for the player.
void lose(LiveGameSessionTracker& tracker, std::string_view reason, std::uint64_t now) {
    if (!is_running(tracker)) return;
    stop(tracker, reason, tracker.phase);
    tracker.pending_since = now;
}

void give_up(LiveGameSessionTracker& tracker, GamePhase phase) {
    stop(tracker, not_resumed, phase);
    count_end(tracker);
}

void apply_time_outs(LiveGameSessionTracker& tracker, std::uint64_t now) {
    if (is_lost(tracker) && ms_since(tracker.pending_since.value_or(now), now) > return_limit_ms)
        give_up(tracker, tracker.phase);
    if (!is_running(tracker) || !tracker.pending_since) return;
    // When the wall clock was set back, the wait begins anew.
    if (clock_went_back(*tracker.pending_since, now)) tracker.pending_since = now;
    if (tracker.last_game_time) {
        const std::uint64_t progress = std::max(*tracker.pending_since, tracker.last_progress_at.value_or(0));
        if (ms_since(progress, now) > clock_stall_ms) return lose(tracker, "clock_stalled", now);
    }
    if (ms_since(*tracker.pending_since, now) > pending_limit_ms && !tracker.live_confirmed)
        lose(tracker, "pending_timeout", now);
}

LiveGameSessionView view(LiveGameSessionTracker& tracker, std::uint64_t now) {
    apply_time_outs(tracker, now);
    LiveGameSessionView view{.last_end_phase = tracker.end_phase, .ended_count = tracker.ended_count};
    if (tracker.ended) {
        view.state = LiveGameSessionView::State::ended;
        view.end_phase = tracker.end_phase.value_or(GamePhase::unknown);
        view.reason = tracker.end_reason.value_or("unknown");
    } else if (tracker.active) {
        const bool waits = tracker.pending_since && !tracker.live_confirmed;
        view.state = waits ? LiveGameSessionView::State::pending : LiveGameSessionView::State::active;
    }
    return view;
}

// The same game only where nobody has told of its end: a client may go on reporting the phase and id of one that is
// over. One whose id was never known can't be told from the next, but by the draft between them.
bool may_restart(const LiveGameSessionTracker& tracker, std::optional<std::int64_t> usable_id) {
    if (!usable_id) return false;
    if (is_lost(tracker) || tracker.end_reason == not_resumed) return true;
    return tracker.game_id ? *tracker.game_id != *usable_id : tracker.saw_pregame;
}

void observe_ended(LiveGameSessionTracker& tracker, GamePhase phase, std::optional<std::int64_t> usable_id) {
    if (leads_to_another_match(phase)) tracker.saw_pregame = true;
    const bool is_told = leads_to_another_match(phase) || is_match_over(phase);
    const bool is_another = is_playing(phase) && usable_id && tracker.game_id && *usable_id != *tracker.game_id;
    if (is_lost(tracker) && (is_told || is_another)) give_up(tracker, phase);
    if (is_told && tracker.end_reason == not_resumed) tracker.end_reason = told_by_client;
}

void observe_running(LiveGameSessionTracker& tracker, GamePhase phase, std::optional<std::int64_t> usable_id,
                     std::uint64_t now) {
    if (usable_id && tracker.game_id && *tracker.game_id != *usable_id) return end(tracker, "game_id_changed", phase);
    if (!tracker.game_id) tracker.game_id = usable_id;

    if (is_match_over(phase)) return end(tracker, told_by_client, phase);
    if (leads_to_another_match(phase)) {
        tracker.saw_pregame = true;
        return end(tracker, told_by_client, phase);
    }
    if (is_playing(phase)) {
        tracker.pending_since.reset();
        tracker.live_confirmed = false;
        tracker.failure_count = 0;
    } else if (!tracker.pending_since || (phase != tracker.phase && tracker.live_confirmed)) {
        tracker.pending_since = now;
        tracker.live_confirmed = false;
        tracker.failure_count = 0;
    }
    tracker.phase = phase;
}

}

LiveGameSessionView observe_live_game_session(LiveGameSessionTracker& tracker, GamePhase phase,
                                              std::optional<std::int64_t> game_id, std::uint64_t now) {
    const auto usable_id = game_id.value_or(0) > 0 ? game_id : std::nullopt;

    if (is_running(tracker)) {
        observe_running(tracker, phase, usable_id, now);
        return view(tracker, now);
    }
    if (tracker.ended) observe_ended(tracker, phase, usable_id);
    if (is_playing(phase) && (!tracker.ended || may_restart(tracker, usable_id)))
        start(tracker, phase, usable_id);
    else
        tracker.phase = phase;
    return view(tracker, now);
}

LiveGameSessionView observe_live_client_failure(LiveGameSessionTracker& tracker, std::uint64_t now) {
    if (!is_running(tracker) || !tracker.pending_since) return view(tracker, now);
    if (tracker.live_confirmed) {
        tracker.pending_since = now;
        tracker.live_confirmed = false;
        tracker.failure_count = 1;
    } else if (tracker.failure_count++ >= 1) {
        lose(tracker, "live_client_failed_twice", now);
    }
    return view(tracker, now);
}

LiveGameSessionView observe_live_client_snapshot(LiveGameSessionTracker& tracker, bool time_valid, double game_time,
                                                 std::optional<std::string> roster, std::uint64_t now) {
    if (!is_running(tracker)) return view(tracker, now);
    tracker.failure_count = 0;
    if (roster && roster->empty()) roster.reset();
    const bool valid = time_valid && std::isfinite(game_time) && game_time >= 0;

    if (tracker.pending_since) {
        if (tracker.roster && roster && *tracker.roster != *roster) {
            end(tracker, "roster_changed", tracker.phase);
            return view(tracker, now);
        }
        if (valid && tracker.last_game_time.value_or(0) > game_time) {
            end(tracker, "clock_regressed", tracker.phase);
            return view(tracker, now);
        }
    }
    if (valid && tracker.last_game_time && game_time > *tracker.last_game_time) {
        tracker.last_progress_at = now;
        if (tracker.pending_since && tracker.roster && roster && *tracker.roster == *roster) {
            tracker.live_confirmed = true;
            tracker.pending_since = now;
        }
    }
    if (valid) tracker.last_game_time = game_time;
    if (!tracker.roster) tracker.roster = std::move(roster);
    return view(tracker, now);
}

bool is_lost(const LiveGameSessionView& view) {
    return view.state == LiveGameSessionView::State::ended && ends_in_silence(view.reason);
}

}
