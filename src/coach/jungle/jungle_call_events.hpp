#pragma once
#include "coach/jungle/jungle_call.hpp"

// How other parts of the program are told of the jungler's calls
namespace tarnivel::coach {

Json build_jungle_call_event(const JungleCallEvent& event);                 // "jungle_call_event_v1"
Json jungle_call_json(const JungleCallState& state, std::uint64_t now_ms);  // null without a call that holds

// The last new call, for the reminders: each once, and only while it holds. Else null.
Json take_jungle_call_event(JungleCallState& state, std::uint64_t now_ms);

}
