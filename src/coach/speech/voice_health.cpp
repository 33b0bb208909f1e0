/*
 * Takes one tick of live match data into the voice state and answers with the playback to stop, if
 * there is one, and a health state for the overlay. The steps depend on their order: a clock that
 * was set back is dealt with first, then a new game, and only then is health compared with that of
 * the tick before and stored for the next.
 */
#include "coach/speech/voice_health.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"
#include "coach/speech/voice_policy.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t busy_ms = 4000;

// What own_dead() tells comes first, then a health of 0. With neither known the result is empty,
// and the tick reports both "dead" and "alive" as false.
std::optional<bool> is_dead(const LiveMatch& match) {
    if (match.own_dead()) return match.own_dead();
    return match.own.health ? std::optional(*match.own.health == 0) : std::nullopt;
}

// The episodes of danger are counted on.
void begin_game(CoachVoiceState& state, std::string_view game_id) {
    state.held_lease.reset();
    // Forgotten so that the first health of the new game isn't compared with the last of the old:
    // 2000 followed by 600 would look like a heavy loss.
    state.health.reset();
    state.is_dead.reset();
    state.busy_until_ms = 0;
    state.game_id = game_id;
    state.last_strategy_decision = {};
    state.danger_gate = {.episodes = state.danger_gate.episodes};
}

// The wall clock was set back. What was to last for seconds would last until it had caught up, and all that is said now
// would count as older than the player's last word.
void turn_back_voice(CoachVoiceState& state, std::uint64_t now_ms) {
    for (std::uint64_t* until :
         {&state.busy_until_ms, &state.last_busy_mark_ms, &state.interrupt_until_ms, &state.interrupt_window_end_ms})
        *until = std::min(*until, now_ms);
    state.held_lease.reset();
    state.narration_calm = {};
}

}

VoiceTick update_voice_health_state(CoachVoiceState& state, std::string_view game_id, const LiveMatch& match,
                                    std::uint64_t now_ms, bool game_is_in_front) {
    state.tick_narration_game_id.clear();
    state.tick_narration_at_ms = 0;
    if (clock_went_back(state.last_tick_at_ms, now_ms)) turn_back_voice(state, now_ms);
    const auto health = match.own.health;
    const auto dead = is_dead(match);

    const bool is_new_game = !game_id.empty() && game_id != state.game_id;
    if (is_new_game) begin_game(state, game_id);
    // Called on each tick; the ledger itself ignores an empty id and the game it already has.
    state.voice_budget.reset_voice_budget_for_game(game_id);

    // A loss of 1 or less is ignored: 500 to 499 doesn't count, 500 to 498 does. Both values must
    // be known.
    const bool lost_health = state.health && health && *state.health - 1 > *health;
    // Renewed on each tick while dead, so the voice stays busy for four seconds after the last
    // such tick.
    if (lost_health || dead == true) state.busy_until_ms = state.last_busy_mark_ms = now_ms + busy_ms;
    state.health = health;
    state.is_dead = dead;
    state.narration_calm.add_health_sample(game_id, now_ms, health, match.own.max_health);
    state.narration_calm.set_health_dead_state(dead);
    state.last_tick_at_ms = now_ms;

    VoiceTick tick;
    const auto& playing = state.current_playback;
    // Only playback of the main overlay is stopped from here. A new game stops it without asking
    // should_interrupt_playback.
    if (playing && playing->label == "overlay-main" &&
        (is_new_game || should_interrupt_playback(state, *playing, lost_health, now_ms)))
        tick.interrupted = {playing->label, playing->token};
    tick.health_state = Json::object({{"gameId", game_id},
                                      {"observedAtMs", now_ms},
                                      {"busy", now_ms < state.busy_until_ms},
                                      {"dead", dead == true},
                                      {"alive", dead == false},
                                      {"narrationCalm", state.narration_calm.health_trend_is_steady(now_ms)},
                                      {"foreground", game_is_in_front},
                                      {"inputBusy", now_ms < state.interrupt_until_ms},
                                      {"audioBusy", playing && now_ms < playing->playing_until_ms}});
    return tick;
}

}
