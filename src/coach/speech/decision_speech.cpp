#include "coach/speech/decision_speech.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void finalize_decision_speech(Json&, std::string_view, std::string_view, std::uint64_t) {
    missing<"speech: what a card says aloud">();
}

bool accept_decision_speech(DecisionKind, const Json&, std::uint64_t) {
    return missing<"speech: what a card says aloud", bool>();
}

}
