#pragma once
#include <functional>
#include <optional>
#include <string>
#include "coach/runtime/coach_runtime.hpp"

// Tips from the backend on their way to the overlays, as jobs after the answer. The triggers are for tips that name
// none.
namespace tarnivel::coach {

void show_realtime_tip(CoachRuntime& coach, const Json& tip, std::string_view trigger);

struct StrategicTip {
    Json tip;
    std::string trigger;
    std::string voice_opportunity_key;  // what it answers, such as "dragon:300"
    std::string token;                  // for the backend, which hears what becomes of a decision
    std::function<void(std::string_view status, const Json& tip)> record_response;  // "displayed" or "not_emitted"
};
void display_advice(CoachRuntime& coach, StrategicTip advice);

}
