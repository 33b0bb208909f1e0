#pragma once
#include <string_view>
#include "base/core/json.hpp"

// What the program recorded of a match stands in the timeline of a review's payload, and is made anew for each review:
// a payload that was kept for long may have been another player's.
namespace tarnivel::commands {

Json* coach_timeline_of(Json& payload);  // "coach_timeline_v1", to be changed; none where it is no object

void clear_client_records(Json& payload);  // what was said, and how the player himself fared

bool are_positions_wanted();  // unless the environment says otherwise
void clear_position_candidates(Json& payload);
void omit_position_candidates(Json& payload, std::string_view reason);  // says why there are none

// The input ids of what was read from the match's videos. They are for this program alone.
inline constexpr const char* minimap_backfills_key = "_native_postgame_minimap_backfill";
Json take_minimap_backfills(Json& payload);

}
