#include "coach/runtime/rune_reference_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void reset_rune_reference_state(RuneReferenceState& state) { state = {.generation = state.generation + 1}; }

void run_rune_reference_runtime(const CoachServices&, GuardedLiveState&, const TickView&) {
    missing<"coach: usual runes of the enemies">();
}

}
