#include "services/draft/lane_corrections.hpp"

namespace tarnivel::draft {

std::optional<Json> apply_lane_corrections(const Json& event) {
    const std::string_view reason = event["reason"].as_text().value_or("");
    const bool back_to_automatic = reason == "auto_assign";
    if (!back_to_automatic && !reason.empty() && reason != "manual_swap") return {};

    Json correction;
    for (const char* side : {"myLaneAssignments", "enemyLaneAssignments"}) {
        const Json* assignments = back_to_automatic ? nullptr : event.find(side);
        correction.set(side, assignments ? *assignments : Json::object());
    }
    return correction;
}

}
