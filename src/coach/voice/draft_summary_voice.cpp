#include "coach/voice/draft_summary_voice.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_draft_summary_voice(const CoachServices&, const TickView&, bool, bool) {
    missing<"voice: summary of the draft">();
}

void stop_draft_summary_voice() { missing<"voice: summary of the draft">(); }

bool draft_summary_may_speak(std::string_view, const Json&) { return missing<"voice: summary of the draft", bool>(); }

}
