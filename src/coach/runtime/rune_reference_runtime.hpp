#pragma once
#include <cstdint>
#include <string>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// Runes change how long summoner spells take to come back. Once the enemies' lanes are known, the backend is asked
// which runes such champions usually take, and the timers of summoner spells get its answer.
namespace tarnivel::coach {

// What the last request was about. Changes with the match, the signed-in user and the enemies.
struct RuneReferenceState {
    std::string game_key, scope_hash;
    Json assignments;              // the enemies' champions by role; null when there was no request yet
    std::uint64_t generation = 0;  // grows with every reset, so that an answer can tell that it is too late
    std::uint64_t next_attempt_at_ms = 0;
    std::uint8_t attempts = 0;
    bool in_flight = false;
    bool done = false;
};
void reset_rune_reference_state(RuneReferenceState& state);

// Starts a request when one is due: at most three for a line-up, half a minute apart, none after a ready answer.
void run_rune_reference_runtime(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

}
