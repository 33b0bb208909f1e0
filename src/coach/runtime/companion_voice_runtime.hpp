#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"
#include "services/bridge/service_context.hpp"

// Besides giving advice, the coach speaks as a companion: short lines about what the player has just lived through.
namespace tarnivel::coach {

struct CompanionVoiceMemory;

void run_companion_voice_runtime(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

// The memory belongs to one account. Another one drops it, but for the fact that this game has the Mayhem voice.
void bind_companion_voice_identity(CompanionVoiceMemory& memory, std::string_view account_key,
                                   std::string_view game_key, bool is_mayhem);

// The companion speaks with a voice of its own in each kind of game.
enum class CompanionVoice { rift, mayhem };

// Drops the lines that wait to be spoken: the player has just switched this voice on or off.
void drop_companion_voice_lines(const bridge::ServiceContext& context, CompanionVoice voice);

}
