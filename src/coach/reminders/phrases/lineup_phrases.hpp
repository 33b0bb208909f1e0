#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The champions of a team: "敌方阵容有带传送的英雄", "我方打野是能开团的英雄". Whether the numbers are sound is for the
// caller.
std::optional<Json> parse_lineup_phrase(std::string_view phrase);

}
