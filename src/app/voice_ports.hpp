#pragma once
#include "services/bridge/service_context.hpp"
#include "services/voice/voice_ports.hpp"

namespace tarnivel {

// Who must be silent while the player speaks, and who else wants the microphone.
voice::VoicePorts voice_ports(const bridge::ServiceContext& context);

}
