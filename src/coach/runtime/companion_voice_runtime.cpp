#include "coach/runtime/companion_voice_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void drop_companion_voice_lines(const bridge::ServiceContext&, CompanionVoice) {
    missing<"coach: waiting lines of the companion">();
}

}
