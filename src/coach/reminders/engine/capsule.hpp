#pragma once
#include <cstdint>
#include <optional>
#include "base/game/live_match.hpp"

// A reminder can leave a small countdown on the screen: for some seconds, or until the player whom it speaks of is
// back.
namespace tarnivel::coach {

// Nothing for a rule without one, or when nobody is to come back. The player may be null.
std::optional<Json> capsule_payload(const Json& rule, const LivePlayer* player, std::uint64_t now_ms);

// What is left of a reminder that isn't spoken
Json notice_presentation(const Json& rule);

}
