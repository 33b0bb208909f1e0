#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"
#include "coach/advice/lineup_overview.hpp"
#include "coach/advice/teaching_state.hpp"

namespace tarnivel::settings {
class Settings;
}

// The overlay speaks a lesson in parts, and asks for each. What it gets is a record, "mainline_narration_v1", that
// proves later that the part is genuine and still fits.
namespace tarnivel::coach {

// The parts in which a paragraph is spoken. Fails with "narration_unavailable" when it has nothing to say.
Result<std::vector<std::string>> split_paragraph_narration(const Json& paragraph, bool is_plain_queue);

// The moment in which a part is asked for, and all that it is checked against
struct NarrationMoment {
    const settings::Settings& settings;
    std::string session_key;       // as narration_session_key() gives it now
    std::string game_id;           // as text
    std::uint64_t generation = 0;  // of the plan's session
    std::uint64_t now_ms = 0;
    std::string role;  // whose lesson it is
};

// Called with the live state's lock held. The request is {paragraphId, cardId, revision, partIndex, resumeNativeId}. A
// refusal says why: the page waits for the next signal then.
Result<Json> narrate_part(const TeachingState& teaching, LineupDelivery& delivery, const Json& request,
                          const NarrationMoment& moment);

// Whether a record still holds; and whether one that began on the loading screen may be spoken to its end.
bool narration_holds(const TeachingState& teaching, const LineupDelivery& delivery, const Json& record,
                     const NarrationMoment& moment);
bool loading_narration_holds(const TeachingState& teaching, const LineupDelivery& delivery, const Json& record,
                             const NarrationMoment& moment);

}
