/*
 * Keeps one pending follow-up in the caller's state and turns it into a single Json record when it
 * ends. Starting copies the call. Each update then adds the tick's kills and position, asks end_of
 * whether the call still holds, and either renews the expiry or closes the record. The game check
 * belongs before the update in a tick, so that a follow-up from an earlier match takes nothing
 * from the new one.
 */
#include "coach/runtime/status/gank_followup.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

constexpr double clock_jump_back = 30;  // seconds; the game's clock goes back a little now and then

struct End {
    std::string_view reason;  // empty while it goes on
    std::uint64_t at_ms = 0;
};

// A call holds until its end, and is renewed while its situation lasts. It has disappeared when it is gone before its
// end, and expired when nothing has renewed it.
End end_of(const JungleCallFollowup& followup, const FollowupTick& tick) {
    // The expiry is the one stored by the previous update, not the active call's, so a renewal can
    // be told from a new call after a gap.
    const std::uint64_t now = tick.now_ms, until = followup.call.expires_at_ms;
    const std::uint64_t deadline = followup.started_at_ms + followup_ms;
    if (now >= deadline && until >= deadline) return {"45_seconds", deadline};

    const JungleCall* active = tick.active_call;
    const bool is_same = active && active->kind == followup.call.kind && active->lane == followup.call.lane &&
                         active->objective == followup.call.objective;
    if (now < until) return is_same ? End{"", now} : End{"status_disappeared", std::min(now, deadline)};
    // The same call counts as renewed only if it was observed no later than the old expiry. With
    // an expiry of 20000, one observed at 19500 carries on, while one observed at 21000 leaves the
    // old call expired at 20000.
    if (is_same && until >= active->observed_at_ms) return {"", now};
    return {"expired", std::min(until, deadline)};
}

void add_position(JungleCallFollowup& followup, const FollowupPositionSample& sample, std::uint64_t end_ms) {
    // The sample must not predate the start, or the unsigned subtraction below would wrap. The
    // first sample of each second is kept: from a start of 10000, samples at 12400 and 12900 share
    // key 2 and the later one is dropped.
    const std::uint64_t start = followup.started_at_ms, time = sample.observed_at_ms;
    if (is_on_map(sample.at) && time >= start && time <= end_ms && time - start < followup_ms)
        followup.positions.try_emplace((time - start) / 1000, sample);
}

}

void start_gank_followup(GankFollowupState& state, std::string_view call_event_id, const JungleCall& call,
                         const FollowupTick& tick) {
    if (state.pending || (call.kind != JungleCallKind::gank && call.kind != JungleCallKind::countergank)) return;
    state.pending = JungleCallFollowup{.call_event_id = std::string(call_event_id),
                                       .call = call,
                                       .started_at_ms = tick.now_ms,
                                       .start_game_time = tick.game_time,
                                       .game_time = tick.game_time};
}

Json update_gank_followup(GankFollowupState& state, const FollowupTick& tick) {
    if (!state.pending) return {};
    JungleCallFollowup& followup = *state.pending;
    followup.game_time = tick.game_time;
    followup.identity_available |= tick.has_events;
    // Ticks may report the same kill again; its event id keeps it single.
    for (const RecentChampionKill& kill : tick.kills)
        if (kill.event_time >= followup.start_game_time) followup.kills.try_emplace(kill.event_id, kill);

    const End end = end_of(followup, tick);
    if (tick.position) add_position(followup, *tick.position, end.at_ms);
    if (end.reason.empty()) {
        if (tick.active_call) followup.call.expires_at_ms = tick.active_call->expires_at_ms;
        return {};
    }
    // Clearing the state destroys what the followup reference points to, so from here on the
    // moved-out record is used.
    const JungleCallFollowup ended = *std::exchange(state.pending, std::nullopt);
    const double since_end = static_cast<double>(ms_since(end.at_ms, tick.now_ms)) / 1000;
    // Game time is wound back to the moment of the end: at 600 with an end 2 seconds ago, 598. It
    // isn't taken back past the start, or past the current time if the clock now stands before the
    // start.
    const double end_game_time = std::max(tick.game_time - since_end, std::min(ended.start_game_time, tick.game_time));
    return evaluate_jungle_followup(ended, end_game_time, end.at_ms, end.reason);
}

Json observe_followup_game(GankFollowupState& state, std::optional<std::int64_t> game_id, double game_time,
                           std::uint64_t now_ms) {
    // A clock falling from 1500 to 10 means another match even under the same id; from 1500 to
    // 1480 doesn't.
    const bool is_another =
        state.game_id != game_id || (state.last_game_time && *state.last_game_time > game_time + clock_jump_back);
    state.game_id = game_id;
    state.last_game_time = game_time;
    return is_another ? take_expired_jungle_followup(state.pending, now_ms) : Json();
}

}
