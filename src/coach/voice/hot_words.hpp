#pragma once
#include <string>
#include "coach/voice/flash/flash_timer_state.hpp"

namespace tarnivel::coach {

// Words that the recogniser of speech is to expect in this match, with commas between them: its champions, and what
// players say to the coach. Empty while no match is seen.
std::string build_asr_hotwords(const FlashTimerState& timers, std::uint64_t now_ms);

}
