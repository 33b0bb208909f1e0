#include "coach/voice/draft_summary_voice.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_draft_summary_voice(const CoachServices&, const TickView&, bool, bool) {
    missing<"voice: summary of the draft">();
}

}
