/*
 * Takes the minion waves that a sidecar found on the minimap and hands them on with the age of
 * their frame. One path copies them from an ordinary observation, the other adds them to a panel's
 * record from the raw frame in the runtime state. The second has the allied positions validated
 * first: null ends it there, and the later reads of the receipt's numbers rely on that check. Both
 * work on copies, so the source keeps its waves without an age.
 */
#include "services/sidecar/minimap_waves.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::sidecar {

static bool has_all_lanes(const Json& by_side) {
    return std::ranges::all_of(Keys{"blue", "red"}, [&](std::string_view side) {
        return std::ranges::all_of(Keys{"top", "mid", "bot"},
                                   [&](std::string_view lane) { return by_side[side][lane].is_object(); });
    });
}

// The receipt holds the frame's id as a number and the waves hold it as text, so 42 has to stand
// here as "42". Waves of another frame are refused.
static bool are_usable(const Json& waves, std::uint64_t frame_id) {
    return waves["available"].as_bool() == true && waves["schema_version"].as_text() == "minimap_waves_v1" &&
           waves["frame_scope"].as_text() == "verified_panel_minimap" &&
           waves["source_frame_id"].as_text() == std::to_string(frame_id) && has_all_lanes(waves["by_side"]);
}

Json read_minimap_waves(const Json& observation, std::optional<std::uint64_t> frame_age_ms) {
    const Json& seen = observation["minimap_waves"];
    if (observation["degraded"].as_bool() == true || !frame_age_ms || !seen.is_object()) return {};
    Json waves = seen;
    waves.set("frame_age_ms", *frame_age_ms);
    return waves;
}

void panel_minimap_waves(Json& record, const SidecarRuntimeState& state, const WatchedMatch& match) {
    Json positions = validated_panel_positions(record, state, match, Placed::allies);
    if (positions.is_null()) return;
    // Both are there, or there were no positions.
    const Json &seen = state.raw_frame["minimapPositionReceipt"], &captured = seen["capturedAtMs"];
    const bool has_waves = are_usable(state.raw_frame["panel_minimap_waves"], *seen["sourceFrameId"].as_u64());
    // An empty list isn't null: with usable waves it still leads to a full record, whose positions
    // are empty.
    if (!has_waves && positions.empty()) return;
    if (has_waves) {
        Json waves = state.raw_frame["panel_minimap_waves"];
        waves.set("frame_age_ms", ms_since(*captured.as_u64(), match.now_ms));
        record.set("minimap_waves", std::move(waves));
    }
    Json receipt = Json::object({{"schemaVersion", "minimap_position_receipt_v1"},
                                 {"reason", "central_panel_map_visible"},
                                 {"scope", "allied_positions_only"}});
    for (std::string_view copied : {"sourceFrameId", "capturedAtMs", "gameId", "matchContextId", "box"})
        receipt.set(copied, seen[copied]);
    record.set("minimapPositionReceipt", std::move(receipt));
    record.set("sourceCapturedAtMs", captured);
    // This one copies, because the next line moves the list away.
    record.set("minimap_champions", positions);
    record.set("minimap_positions", std::move(positions));
}

}
