#pragma once
#include <string_view>

namespace tarnivel::companion {

enum class SessionPhase { idle, queueing, streaming, listening, replying, suspended, ended };
std::string_view to_text(SessionPhase phase);
SessionPhase parse_session_phase_text(std::string_view text);  // the service's words; idle for what it doesn't know

}
