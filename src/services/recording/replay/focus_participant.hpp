#pragma once
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// Which of the ten in the official detail is the one who was recorded, by the strongest proof that a sample gives.
// Where it fits two, nobody is.
std::optional<std::uint64_t> resolve_focus_participant_id(const Json& detail, const Json& sample);

}
