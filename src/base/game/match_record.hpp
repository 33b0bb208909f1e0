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

// Among the participants; none when he didn't play in the match.
const Json* find_match_participant(const Json& detail, std::string_view puuid);

// A row of the client's history: it looks like details, but the other players are missing.
bool names_one_player(const Json& detail);

// 0 when there is none.
std::int64_t match_game_id(const Json& record);
std::int64_t listed_game_id(const Json& entry);                 // of our own match list, also an old one
std::int64_t request_game_id(std::span<const Json> arguments);  // what a page asks for

}
