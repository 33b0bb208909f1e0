#pragma once
#include <string_view>
#include "services/bridge/service_context.hpp"

namespace tarnivel {
class Json;
}

namespace tarnivel::coach {

// Notes that a card's line wasn't spoken, and why: no line is dropped in silence.
void record_coach_voice_receipt(const bridge::ServiceContext& context, const Json& card, std::string_view reason);

}
