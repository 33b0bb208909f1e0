#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::commands {

// Right after a match there is no official detail yet. The client's screen of the match's end knows the score: this is
// it as a match detail, marked "settlementOnly". Nothing unless all ten players are there and this account is one.
std::optional<Json> postgame_settlement(const Json& stats, std::int64_t game_id, std::string_view puuid);

}
