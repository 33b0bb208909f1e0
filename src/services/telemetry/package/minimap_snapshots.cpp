/*
 * Checks a series of pictures against their own metadata and against the time of the recording.
 * Each must be what its metadata says, and be accepted long enough after the one before; a single
 * failure refuses the whole series. An empty series passes.
 */
#include "services/telemetry/package/minimap_snapshots.hpp"
#include <algorithm>
#include <limits>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "services/telemetry/calibration/minimap_png.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::size_t most_snapshots = 8, most_bytes = 2 << 20, members = 16;
// Below 2^53 a double holds each whole number exactly.
constexpr std::uint64_t numbers_end = 1ull << 53, longest_capture_ms = 5000, least_pause_ms = 45'000;

bool is_source_id(const Json& value) {
    const std::string_view text = text_of(value);
    return text.starts_with("sc-") && is_lower_hex(text.substr(3), 64);
}

// A missing number becomes the limit itself and so fails.
bool is_sound_number(const Json& value) { return value.as_u64().value_or(numbers_end) < numbers_end; }

// In the order in which they must follow each other
std::vector<std::uint64_t> times_of(const Json& metadata) {
    // A missing time makes the list shorter, which the caller finds by its size.
    std::vector<std::uint64_t> times;
    for (const char* key : {"captureStartedAtMs", "capturedAtMs", "sourcePublishedAtMs", "acceptedAtUnixMs"})
        if (const auto time = metadata[key].as_u64()) times.push_back(*time);
    return times;
}

bool is_as_it_says(const MinimapSnapshot& snapshot, std::size_t place) {
    const Json& told = snapshot.metadata;
    const auto is_sound = [&](std::string_view key) { return is_sound_number(told[key]); };
    // The sixteen members are those tested here and in `times_of`, so an additional one is
    // refused. Names count from one: place 0 must be minimap_01.png.
    return told.is_object() && told.size() == members &&
           told["reason"].as_text() == (place == 0 ? "baseline" : "self_position_unresolved") &&
           told["entry"].as_text() == fmt::format("minimap_{:02}.png", place + 1) &&
           told["mediaType"].as_text() == "image/png" && told["sizeBytes"].as_u64() == snapshot.png.size() &&
           told["sha256"].as_text() == sha256_hex(snapshot.png) && is_source_id(told["contextId"]) &&
           is_source_id(told["sourceInstanceId"]) &&
           std::ranges::all_of(Keys{"sourceGeneration", "observationSeq", "sourceFrameId", "acceptedAtUnixMs"},
                               is_sound) &&
           valid_minimap_png(snapshot.png, told["width"].as_u64().value_or(0), told["height"].as_u64().value_or(0));
}

}

Result<> check_minimap_snapshots(std::span<const MinimapSnapshot> snapshots, std::uint64_t recording_began_ms,
                                 std::uint64_t recording_ended_ms) {
    const auto refused = fail("minimap_invalid");
    if (snapshots.size() > most_snapshots) return refused;
    std::uint64_t bytes = 0, earliest_ms = 0;
    for (std::size_t place = 0; place < snapshots.size(); ++place) {
        const auto times = times_of(snapshots[place].metadata);
        // The size has to be tested first, as an empty list has no front or back. The digest and
        // the picture come last, being the most work.
        if (times.size() != 4 || !std::ranges::is_sorted(times) || times.front() < recording_began_ms ||
            times.back() > recording_ended_ms || times.back() - times.front() > longest_capture_ms ||
            times.back() < earliest_ms || !is_as_it_says(snapshots[place], place))
            return refused;
        // After a picture accepted at 100,000 ms, the next must be accepted at 145,000 ms or
        // later.
        earliest_ms = times.back() + least_pause_ms;
        bytes += snapshots[place].png.size();
        if (bytes > most_bytes) return refused;
    }
    return {};
}

}
