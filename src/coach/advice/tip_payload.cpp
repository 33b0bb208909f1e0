/*
 * Turns the backend's answer into the payload of a tip, and removes screen evidence from payloads.
 * build_realtime_tip_payload() reads the answer as JSON or, failing that, as plain text, then
 * takes the first object in it that is either suppressed or has something to show. That object is
 * copied whole and stamped with trigger and time, so its other fields reach the caller unchanged.
 */
#include "coach/advice/tip_payload.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_in_prose.hpp"
#include "base/core/json_members.hpp"
#include "base/core/text.hpp"
#include "coach/guidance/guidance_card.hpp"

namespace tarnivel::coach {

namespace {

// The whole text, the object in the middle of prose, or the prose itself.
Json read_answer(std::string_view answer) {
    auto document = parse_json_in_prose(answer);
    // Prose without an object becomes a tip of its own. A blank answer gives an empty text, which
    // tip_has_display_content() doesn't count as content.
    return document ? *std::move(document) : Json::object({{"text", trim(answer)}});
}

// Spellings are listed one by one because strip_visual_evidence() compares whole names. A new
// field has to be added here in each spelling in which it is sent.
constexpr std::string_view visual_keys[] = {
    "visualModel",
    "visual_model",
    "lanePressure",
    "lane_pressure",
    "lanePressureCompact",
    "lane_pressure_compact",
    "lanePressureRollingStats",
    "lane_pressure_rolling_stats",
    "runtimeAuthority",
    "runtime_authority",
    "enemyJungleTracking",
    "enemy_jungle_tracking",
    "enemyJungleTrackingState",
    "enemy_jungle_tracking_state",
    "cameraLaneInspection",
    "camera_lane_inspection",
    "visualEvidence",
    "visual_evidence",
    "jungleRuntimeEvidence",
    "jungle_runtime_evidence",
    "laneSafety",
    "lane_safety",
    "visionSemantic",
    "vision_semantic",
    "championState",
    "champion_state",
    "recentStatusBubble",
    "statusBubble",
    "status_bubble",
    "objectiveStrategicEvidence",
    "jungleStrategicContext",
    "jungleLiveState",
    "jungle_live_state",
    "jungleLiveVerdict",
    "jungle_live_verdict",
    "minimapPositions",
    "minimap_positions",
    "mapPositionEvidence",
    "map_position_evidence",
};

}

bool tip_has_display_content(const Json& tip) {
    // Any one non-empty text is enough. Without one, a bubble object or one of the two status
    // markers still makes the tip worth showing.
    if (!first_nonempty_text(tip, {"text", "primaryTip", "primary_tip", "riskTip", "risk_tip"}).empty()) return true;
    const Json* bubble = first_member(tip, {"statusBubble", "status_bubble"});
    return (bubble && bubble->is_object()) ||
           json_first_string(tip, {"bubbleVariant", "bubble_variant"}) == "status_signal" ||
           json_first_string(tip, {"displayMode", "display_mode"}) == "status_only";
}

std::optional<Json> build_realtime_tip_payload(std::string_view answer, std::string_view trigger,
                                               std::uint64_t now_ms) {
    const Json root = read_answer(answer);
    // The outermost object comes first. For {"data":{"text":"x"}} the root shows nothing and "tip"
    // is no object, so "data" is taken, provided that the root isn't suppressed.
    for (const Json* candidate : {&root, &root["tip"], &root["data"], &root["payload"]}) {
        if (!candidate->is_object()) continue;
        const Json* found = first_member(*candidate, {"liveDecision", "live_decision"});
        const Json decision = found ? *found : Json();
        const bool suppressed = !should_display_tip(*candidate);
        // A suppressed object is taken even when it is empty, and ends the search: a tip nested in
        // it is not looked at.
        if (!suppressed && !tip_has_display_content(*candidate)) continue;

        Json payload = *candidate;
        // The decision's own trigger wins over the caller's, which is used when there is none or
        // it isn't text.
        payload.set("trigger", decision["trigger"].as_text().value_or(trigger));
        payload.set("updatedAt", now_ms);
        if (suppressed) {
            // Both flags are written over whatever the copy brought along, so they can't
            // contradict each other.
            payload.set("suppressed", true);
            payload.set("shouldDisplay", false);
            const Json* reason = decision.find("suppressed_reason");
            payload.set("suppressedReason", reason ? *reason : Json("no_actionable_decision"));
        }
        return payload;
    }
    return {};
}

void strip_visual_evidence(Json& payload) {
    // A matching member goes with all that it contains.
    erase_members(payload, [](const Json::Member& member) {
        return std::ranges::find(visual_keys, member.key) != std::end(visual_keys);
    });
}

}
