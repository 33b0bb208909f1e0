/*
 * Decides whether one candidate frame from the sidecar may go into a recording. Small tests for
 * boxes, counts and detections are put together in check_minimap_candidate_frame, and one failed
 * test refuses the whole frame. Nothing is changed or kept here; the writer calls it for each new
 * frame before appending.
 */
#include "services/recording/minimap/candidate_frame.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::recording {

namespace {

using sidecar::lies_between;

constexpr double last_pixel = 100'000;
constexpr std::uint64_t clocks_differ_ms = 1000;

// The edges are two corners, x and y of each, and the second must lie beyond the first in both
// directions: 10, 20, 30, 40 passes, while 10, 20, 30, 20 has no height and fails. The size is
// tested first, as the indexing relies on it.
bool is_box(std::span<const Json> edges, double least) {
    return edges.size() == 4 &&
           std::ranges::all_of(edges, [&](const Json& edge) { return lies_between(edge, least, last_pixel); }) &&
           edges[0].as_f64() < edges[2].as_f64() && edges[1].as_f64() < edges[3].as_f64();
}

bool candidate_box_valid(const Json& box, bool may_be_null) {
    return box.is_null() ? may_be_null : is_box(box.items(), -last_pixel);
}

bool is_count(const Json& value) {
    constexpr std::uint64_t most = 4096;
    const auto count = value.as_u64();
    return count && *count <= most;
}

// What the sidecar says of one spot: where it is, and how it was judged
bool is_detection(const Json& spot) {
    // The size must be tested before first(4), which needs at least four items.
    return spot.size() == 10 && is_box(spot.items().first(4), 0) && is_count(spot[4]) && lies_between(spot[5], 0, 1) &&
           lies_between(spot[6], 0.05, 1) && spot[7].as_bool() && is_count(spot[8]) && spot[9].as_bool();
}

bool candidate_detections_valid(const Json& spots) {
    constexpr std::size_t most = 2000;
    return spots.is_array() && spots.size() <= most && std::ranges::all_of(spots.items(), is_detection);
}

}

bool check_minimap_candidate_frame(const Json& frame, std::uint64_t earliest_ms, std::uint64_t now_ms) {
    // All 13 members are tested by name below, so this exact size leaves no room for an unknown
    // one. The two boxes that may be null must still be present.
    constexpr std::size_t members = 13;
    // Both times may be up to a second ahead of now: at 10000 a capture at 11000 passes and one at
    // 11001 doesn't. The capture alone also has a lower limit.
    const auto captured = frame["capturedAtMs"].as_u64(), observed = frame["contextObservedAtMs"].as_u64();
    const auto is_number = [&](std::string_view key) { return frame[key].as_u64().has_value(); };
    return frame.is_object() && frame.size() == members && frame.contains("cameraBox") &&
           frame.contains("selfHealthBox") && frame["schemaVersion"].as_text() == "minimap_candidate_frame_v1" &&
           std::ranges::all_of(Keys{"sourceFrameId", "sourceGeneration", "observationSeq", "sequence"}, is_number) &&
           captured && *captured >= earliest_ms && *captured <= now_ms + clocks_differ_ms && observed &&
           *observed <= now_ms + clocks_differ_ms && lies_between(frame["contextGameTime"], 0, 86'400) &&
           lies_between(frame["extractMs"], 0, 10'000) && candidate_box_valid(frame["minimapBox"], false) &&
           candidate_box_valid(frame["cameraBox"], true) && candidate_box_valid(frame["selfHealthBox"], true) &&
           candidate_detections_valid(frame["candidates"]);
}

}
