#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// A jungler's status with what it rests on. The documents may be null, the texts empty.
struct JungleStatusGrounds {
    std::string_view state_key;
    std::string_view label, short_text;
    double game_time = 0;
    std::string_view phase;  // "opening", "mid" or "late"
    std::string priority_key;
    std::string_view objective_key, objective_label;
    std::string_view candidate_type, verification_outcome;
    Json gank_window, rescue_window, resource_decision, suppressed, previous_status;
};

// The note that explains it ("coach_note_v1"); null when the status says nothing.
Json build_jungle_window_coach_note(const JungleStatusGrounds& status);

}
