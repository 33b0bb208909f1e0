/*
 * Turns the receipt nested in a piece of evidence into a game id and two times, or into nothing as
 * soon as one check fails. The game id in the result is a view into the evidence, which has to
 * outlive it.
 */
#include "services/evidence/minimap_receipt.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::evidence {

std::optional<MinimapPositionReceipt> parse_minimap_position_receipt(const Json& evidence) {
    constexpr std::uint64_t longest_delay_ms = 1500;
    const Json& receipt = evidence["minimapPositionReceipt"];
    const Json& availability = evidence["availability"];
    const auto frame = receipt["sourceFrameId"].as_u64();
    const bool is_receipt = frame && text_of(receipt["schemaVersion"]) == "minimap_position_receipt_v1" &&
                            text_of(receipt["scope"]) == "allied_positions_only" &&
                            text_of(receipt["reason"]) == "central_panel_map_visible";
    // A missing usable flag is refused too, since only an explicit false passes. The receipt holds
    // its frame as a number and the evidence as text, so 42 fits "42" but not "042".
    if (!is_receipt || availability["usable"].as_bool() != false || text_of(availability["status"]) != "degraded" ||
        evidence["sourceFrameId"].as_text() != std::to_string(*frame))
        return {};

    const bool names_its_source = !text_of(evidence["sourceInstanceId"]).empty() &&
                                  evidence["sourceGeneration"].as_u64() && evidence["observationSeq"].as_u64() &&
                                  !text_of(receipt["matchContextId"]).empty();
    const std::string_view game_id = text_of(receipt["gameId"]);
    const auto captured = receipt["capturedAtMs"].as_u64(), observed = evidence["observedAtMs"].as_u64();
    // The order of the times is tested before the subtraction, which is unsigned and would wrap.
    // Captured at 10000, a frame passes when observed at 11500 but not at 11501.
    if (!names_its_source || parse_i64(game_id).value_or(0) <= 0 || !captured || !observed ||
        evidence["sourceCapturedAtMs"].as_u64() != captured || *observed < *captured ||
        *observed - *captured > longest_delay_ms)
        return {};
    return MinimapPositionReceipt{game_id, *captured, *observed};
}

}
