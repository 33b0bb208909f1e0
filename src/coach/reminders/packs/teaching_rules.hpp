#pragma once
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Cards that the service teaches a jungler or a mid laner with, as rules. One bad card spoils them all: half a lesson
// would mislead.
std::optional<Json> teaching_cards_to_rules(const Json& cards);

}
