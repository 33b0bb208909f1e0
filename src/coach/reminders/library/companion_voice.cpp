/*
 * Clears or rearms the memory of the companion's voice.
 */
#include "coach/reminders/library/companion_voice.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void reset_companion_voice_state(CompanionVoiceMemory& memory) { memory = {}; }

void rearm_companion_voice(CompanionVoiceMemory& memory) {
    memory.pending_events.clear();
    // Silence is asked for just when a tick was already seen and a Mayhem generation is known;
    // otherwise an earlier request is cleared too.
    memory.rearm = memory.initialised && memory.mayhem_generation;
}

std::vector<Json> evaluate_companion_voice(CompanionVoiceMemory&, const TickView&, const CompanionFlavour&) {
    return missing<"reminders: lines of the companion", std::vector<Json>>();
}

bool companion_voice_event_still_valid(const CompanionVoiceMemory&, const Json&, std::uint64_t) {
    return missing<"reminders: lines of the companion", bool>();
}

}
