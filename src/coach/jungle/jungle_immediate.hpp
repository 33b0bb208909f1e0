#pragma once
#include "coach/lanes/status_evidence.hpp"

namespace tarnivel::coach {

// A small status of its own for a fresh observation: "wave_wait" or "vision_check". Null when it has no wording.
struct JungleImmediate {
    std::string_view state_key;
    std::string_view copy_id;
    std::string_view lane;  // empty when it isn't about one
    std::string_view trigger;
};
// It takes the place of the status that was chosen before, if there was one.
Json evaluate_jungle_immediate(const Json& base_status, const TopStatusEvidence& frame,
                               const JungleImmediate& reaction);

}
