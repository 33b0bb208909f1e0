#pragma once
#include "coach/jungle/jungle_call.hpp"

namespace tarnivel::coach {

// The call that a tick's status amounts to; none for other roles, and for a status that asks for nothing.
std::optional<JungleCall> read_jungle_call(const JungleCallMoment& moment, const Json& status);

}
