#pragma once
#include "coach/runtime/coach_runtime.hpp"

// The lesson for the opening is asked of the backend: on the loading screen, and until there is an answer. The session
// is MainlineMemory::session.
namespace tarnivel::coach {

void start_opening_request(CoachRuntime& coach, const TickView& tick, std::uint64_t session);

// Some lessons want one more paragraph, about the runes and spells that both sides have chosen. Asked for once.
void start_supplement_request(CoachRuntime& coach, const TickView& tick, std::uint64_t session);

}
