#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// What was seen on the screen at a sample's moment; null when nothing was.
const Json& visual_model_of(const Json& record);

// Names players on the minimap by what was recognised, as well as by who they were bound to.
enum class MinimapIdentity : bool { plain, in_detail };

// The sample's fields that come from the screen. Whether the picture belongs to the sample at all is judged by four
// clocks: when the game answered, when the frame was taken, when it was read and when it arrived.
struct VisualMoment {
    const Json& record;
    std::int64_t time_ms = 0;     // of the game
    std::string_view focus_lane;  // "top", "mid", "bot" or empty
    MinimapIdentity identity = MinimapIdentity::plain;
};
void add_visual_fields(const VisualMoment& moment, Json& sample);

}
