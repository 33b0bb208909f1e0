#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// The companion speaks with a voice of its own in each kind of game.
enum class CompanionVoice { rift, mayhem };

// Drops the lines that wait to be spoken: the player has just switched this voice on or off.
void drop_companion_voice_lines(const bridge::ServiceContext& context, CompanionVoice voice);

}
