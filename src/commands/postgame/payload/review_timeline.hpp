#pragma once
#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>
#include "base/game/timeline/match_timeline.hpp"

// The official timeline as reviews read it. An event stands at its own time: official frames are stamped at their end,
// so the frame's time would move a kill by up to a minute.
namespace tarnivel::commands {

std::string_view event_kind(const Json& event);  // as it is written: "ITEM_PURCHASED"
double event_seconds(const Json& event, const Json& frame);
double frame_seconds(const Json& frame);

Json position_of(const Json& value);  // {"x", "y"}; null for none, and for the map's corner, which stands for none

inline std::size_t frame_count(const Json& timeline) { return timeline["frames"].items().size(); }

inline Json id_or_null(std::int64_t id) { return id > 0 ? Json(id) : Json(); }

// Everybody in a frame with the participant's id, in the order of the document
std::vector<std::pair<std::int64_t, const Json*>> players_in_frame(const Json& frame);

}
