#include "coach/reminders/engine/match_memory.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

namespace {

// Except for the phase of the League client, which goes on.
void begin_match(ReminderEngineState& state, std::string_view game_id) {
    ReminderEngineState fresh;
    fresh.game_id = game_id;
    fresh.scope_key = std::move(state.scope_key);
    fresh.current_phase = std::move(state.current_phase);
    fresh.pending_phase = std::move(state.pending_phase);
    state = std::move(fresh);
}

// The wall clock was set back. Until it is where it was, rules would be silent and late notices wait for their time.
void turn_back(ReminderEngineState& state, std::uint64_t now_ms) {
    const auto turn = [&](std::uint64_t& at) { at = std::min(at, now_ms); };
    for (auto& [rule, at] : state.last_fire_ms) turn(at);
    for (auto& [rule, speech] : state.last_speech) turn(speech.at_ms);
    for (TopicFire& fire : state.topic_fires) turn(fire.fired_ms);
    for (SpokenLine& line : state.spoken_lines) turn(line.spoken_at_ms);
    std::ranges::for_each(state.teaching_voice_times, turn);
    turn(state.jungle_calls.last_spoken_at_ms);
    state.jungle_calls.follow_up.reset();
    state.notice_memory.clear();
    state.delayed_deliveries.clear();
    state.pending_fires.clear();
    state.pending_fire_keys.clear();
}

}

void follow_match(ReminderEngineState& state, const ReminderPass& pass, double game_time) {
    constexpr double longest_step_back = 30;
    // A game clock that goes far back is another match's.
    const bool went_back = state.last_game_time && *state.last_game_time > game_time + longest_step_back;
    if (state.game_id != pass.game_id || went_back) begin_match(state, pass.game_id);
    if (clock_went_back(state.last_now_ms, pass.now_ms)) turn_back(state, pass.now_ms);
    state.last_role = match_role_label(pass.role);
    state.last_game_time = game_time;
    state.last_now_ms = pass.now_ms;
}

void follow_events(ReminderEngineState& state, const PassPlayer& player, std::uint64_t now_ms) {
    constexpr std::uint64_t longest_pause_ms = 15'000;
    const bool was_away = now_ms > state.events_seen_ms + longest_pause_ms;
    if (was_away || player.latest_event < state.latest_event) state.news_since = player.game_time;
    state.latest_event = player.latest_event;
    state.events_seen_ms = now_ms;
}

}
