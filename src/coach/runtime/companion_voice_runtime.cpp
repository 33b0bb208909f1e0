#include "coach/runtime/companion_voice_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_companion_voice_runtime(const CoachServices&, GuardedLiveState&, const TickView&) {
    missing<"coach: lines of the companion">();
}

void bind_companion_voice_identity(CompanionVoiceMemory&, std::string_view, std::string_view, bool) {
    missing<"coach: lines of the companion">();
}

void drop_companion_voice_lines(const bridge::ServiceContext&, CompanionVoice) {
    missing<"coach: waiting lines of the companion">();
}

}
