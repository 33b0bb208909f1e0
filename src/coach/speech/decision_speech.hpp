#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Says in a card's `speech` whether and how it is spoken.
void finalize_decision_speech(Json& card, std::string_view game_key, std::string_view role, std::uint64_t now_ms);

}
