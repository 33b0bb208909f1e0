#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What the overlay shows of the backend's answer, in whatever form that came; nothing when it holds nothing to show. A
// suppressed tip is given back marked as such.
std::optional<Json> build_realtime_tip_payload(std::string_view answer, std::string_view trigger, std::uint64_t now_ms);

// Whether a tip has a text, a bubble or a light to show.
bool tip_has_display_content(const Json& tip);

// For requests while the sidecar can't be relied on: nothing in them comes from the screen.
void strip_visual_evidence(Json& payload);

}
