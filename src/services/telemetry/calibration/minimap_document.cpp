/*
 * Turns the sidecar's JSON answer into a picture with its metadata, or into nothing.
 * `read_minimap_document` first checks the set of members, then that the answer fits the request,
 * then the numbers and times, and decodes the picture only when all of that holds. What is kept is
 * a copy of the document without the members no longer needed, plus the time and reason of
 * acceptance.
 */
#include "services/telemetry/calibration/minimap_document.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "services/telemetry/calibration/minimap_png.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::string_view members[] = {
    "schemaVersion",    "contextId",           "gameId",        "sourceInstanceId",
    "sourceGeneration", "observationSeq",      "sourceFrameId", "captureStartedAtMs",
    "capturedAtMs",     "sourcePublishedAtMs", "width",         "height",
    "mediaType",        "contentBase64",       "sha256",        "sizeBytes"};

bool is_what_was_asked_for(const Json& document, const AwaitedPicture& awaited) {
    constexpr std::size_t longest_context = 160;
    // The context is compared with nothing; it only has to be there and be no longer than 160
    // bytes.
    const std::string_view context = text_of(document["contextId"]);
    return document["schemaVersion"].as_text() == "hp_minimap_snapshot_v1" &&
           document["gameId"].as_text() == awaited.game_id &&
           document["sourceInstanceId"].as_text() == awaited.source.instance_id &&
           document["sourceGeneration"].as_u64() == awaited.source.generation &&
           document["mediaType"].as_text() == "image/png" && !context.empty() && context.size() <= longest_context;
}

bool has_sound_numbers(const Json& document, std::uint64_t session_began_ms, std::uint64_t now_ms) {
    // From 2^53 on, a double can't hold every whole number. A missing value counts as that limit
    // and is refused, so the dereferences below always find one.
    constexpr std::uint64_t numbers_end = 1ull << 53, longest_way_ms = 5000;
    for (const char* key : {"sourceGeneration", "observationSeq", "sourceFrameId", "captureStartedAtMs", "capturedAtMs",
                            "sourcePublishedAtMs"})
        if (document[key].as_u64().value_or(numbers_end) >= numbers_end) return false;
    const std::uint64_t times[] = {session_began_ms, *document["captureStartedAtMs"].as_u64(),
                                   *document["capturedAtMs"].as_u64(), *document["sourcePublishedAtMs"].as_u64(),
                                   now_ms};
    // The order has to be proved first: it puts the start no later than `now_ms`, so the
    // subtraction can't wrap. A start at 10,000 passes at 15,000 and fails at 15,001.
    return std::ranges::is_sorted(times) && now_ms - times[1] <= longest_way_ms;
}

std::optional<std::string> sound_picture(const Json& document) {
    const auto size = document["sizeBytes"].as_u64();
    if (!size || *size == 0 || *size > most_minimap_bytes) return {};
    const std::string_view content = text_of(document["contentBase64"]);
    // Base64 has four characters for every three bytes begun: 4 bytes give (4 + 2) / 3 * 4 = 8.
    // Checked before decoding, this also bounds the work.
    if (content.size() != (*size + 2) / 3 * 4) return {};
    auto png = from_base64(content);
    // A missing width or height becomes 0, which `valid_minimap_png` refuses as too small.
    if (!png || png->size() != *size || document["sha256"].as_text() != sha256_hex(*png) ||
        !valid_minimap_png(*png, document["width"].as_u64().value_or(0), document["height"].as_u64().value_or(0)))
        return {};
    return *std::move(png);
}

}

std::optional<MinimapSnapshot> read_minimap_document(const Json& document, const AwaitedPicture& awaited,
                                                     std::uint64_t now_ms) {
    // The right count together with every name leaves no room for an unknown member, which would
    // otherwise be copied into the metadata.
    const bool has_members = document.is_object() && document.size() == std::size(members) &&
                             std::ranges::all_of(members, [&](auto key) { return document.contains(key); });
    if (!has_members || !is_what_was_asked_for(document, awaited) ||
        !has_sound_numbers(document, awaited.session_began_ms, now_ms))
        return {};
    auto png = sound_picture(document);
    if (!png) return {};
    Json metadata = document;
    for (const char* key : {"schemaVersion", "gameId", "contentBase64"}) metadata.erase(key);
    metadata.set("acceptedAtUnixMs", now_ms);
    metadata.set("reason", awaited.reason);
    return MinimapSnapshot{*std::move(png), std::move(metadata)};
}

}
