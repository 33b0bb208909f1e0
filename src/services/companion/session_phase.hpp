#pragma once
#include <string_view>

namespace tarnivel::companion {

enum class SessionPhase { idle, queueing, streaming, listening, replying, suspended, ended };
std::string_view to_text(SessionPhase phase);

}
