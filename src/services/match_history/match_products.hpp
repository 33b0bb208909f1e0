#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::match_history {

// Computes what other parts of the program want to know of a match and stores it: the scores of its players and, with a
// timeline, its ganks. A failure is only logged.
void store_match_products(std::int64_t game_id, const Json& detail, std::string_view puuid,
                          const Json* timeline = nullptr);

}
