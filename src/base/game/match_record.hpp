#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include "base/core/json.hpp"

// One player's part of a finished match, out of details of any source.
namespace tarnivel {

// A flat record: champion, figures, team sums and shares, objectives, position. What can't be found is null, and so are
// the team's sums where the details name only the player himself. Details that are such a record come back as they
// are; null when the player isn't among them.
Json build_participant_record(const Json& detail, std::string_view puuid);

// 0 when there is none.
std::int64_t match_game_id(const Json& record);
std::int64_t request_game_id(std::span<const Json> arguments);  // what a page asks for

}
