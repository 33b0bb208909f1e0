/*
 * Reads from a frame's document what places it in order, and compares two such cursors. The
 * strongest evidence goes first: the source with its generation and sequence, then capture times,
 * then the weaker timestamps and game time. Parsing refuses documents that give nothing to order
 * by or name a source incompletely, so the comparison can rely on a sequence wherever there is a
 * source. Freshness is a separate question, answered from the capture window alone.
 */
#include "services/sidecar/observation_cursor.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr std::uint64_t clocks_differ_ms = 250, stale_after_ms = 3000;

// Infinite, NaN and negative times become nothing, so they don't take part in comparisons.
std::optional<double> time_value(const Json* value) {
    const auto time = value ? value->as_f64() : std::nullopt;
    return time && std::isfinite(*time) && *time >= 0 ? time : std::nullopt;
}

// A number is turned into text, so 42 and "42" are the same frame. Other kinds of values give an
// empty id, which parsing refuses.
std::string frame_id_of(const Json& document) {
    const Json* id = first_member(document, {"frame_id", "frameId"});
    if (!id) return {};
    if (auto number = id->as_u64()) return std::to_string(*number);
    return std::string(text_of(*id));
}

// The end has to advance, while the start may stay equal but not go back.
bool is_captured_later(const CaptureWindow& window, const CaptureWindow& previous) {
    return window.ended_ms > previous.ended_ms && window.started_ms >= previous.started_ms;
}

}

Result<std::optional<CaptureWindow>> capture_window(const Json& document) {
    const Json* started = document.find("captureStartedAtMs");
    const Json* ended = document.find("capturedAtMs");
    if (!started && !ended) return std::nullopt;
    const auto start = started ? started->as_u64() : std::nullopt, end = ended ? ended->as_u64() : std::nullopt;
    // One time without the other is an error, not a missing window. Equal start and end are
    // accepted.
    if (!start || !end || *end < *start) return fail("invalid_capture_window");
    return CaptureWindow{*start, *end};
}

std::optional<ObservationCursor> parse_observation_cursor(const Json& document) {
    const auto window = capture_window(document);
    ObservationCursor cursor{.frame_id = frame_id_of(document)};
    if (cursor.frame_id.empty() || !window) return {};
    cursor.captured = *window;
    cursor.game_time = time_value(first_member(document, {"game_time", "gameTime"}));
    cursor.timestamp_ms = time_value(document.find("timestamp_ms"));

    const Json *instance = document.find("sourceInstanceId"), *generation = document.find("sourceGeneration"),
               *sequence = document.find("observationSeq");
    // Without any field of a source, at least one time must be there to order by. As soon as one
    // of the three fields is present, all of them must be valid.
    if (!instance && !generation && !sequence) {
        const bool is_ordered = cursor.game_time || cursor.timestamp_ms || cursor.captured;
        return is_ordered ? std::optional(std::move(cursor)) : std::nullopt;
    }
    const auto generation_number = document["sourceGeneration"].as_u64(), number = document["observationSeq"].as_u64();
    const std::string_view id = text_of(document["sourceInstanceId"]);
    if (id.empty() || !generation_number || !number) return {};
    cursor.source = ObservationSource{std::string(id), *generation_number};
    cursor.sequence = *number;
    return cursor;
}

// A document without capture times counts as fresh, one with invalid times doesn't. At 10,000,
// ends from 7,000 to 10,250 pass. The two directions are subtracted separately because unsigned
// numbers would wrap around.
bool observation_time_is_fresh(const Json& document, std::uint64_t now_ms) {
    const auto window = capture_window(document);
    if (!window) return false;
    if (!*window) return true;
    const std::uint64_t ended = (*window)->ended_ms;
    return ended > now_ms ? ended - now_ms <= clocks_differ_ms : now_ms - ended <= stale_after_ms;
}

bool cursor_is_newer(const ObservationCursor& cursor, const ObservationCursor& previous) {
    const auto &source = cursor.source, &source_before = previous.source;
    // Another instance counts as newer at once, as its generations and sequences can't be compared
    // with the old ones.
    if (source && source_before && source->instance_id != source_before->instance_id) return true;
    // Within one source, or when both have none, a higher sequence isn't enough: sequence 8 with
    // the same picture as 7 is not newer. Losing the capture times isn't progress either.
    if (source == source_before && previous.captured &&
        !(cursor.captured && is_captured_later(*cursor.captured, *previous.captured)))
        return false;
    if (source) {
        // Gaining a source counts as newer; losing one does not, as the check after this block
        // shows.
        if (!source_before) return true;
        if (source->generation != source_before->generation) return source->generation > source_before->generation;
        return cursor.sequence > previous.sequence;
    }
    if (source_before || cursor.frame_id == previous.frame_id) return false;
    // The first kind of time that both cursors have decides alone, so a later game time can't
    // outweigh an equal timestamp.
    if (cursor.captured && previous.captured) return cursor.captured->ended_ms > previous.captured->ended_ms;
    if (cursor.timestamp_ms && previous.timestamp_ms) return *cursor.timestamp_ms > *previous.timestamp_ms;
    return cursor.game_time && previous.game_time && *cursor.game_time > *previous.game_time;
}

// The timestamp takes precedence over the game time, and the capture window is left out. Cursors
// that differ only in their window therefore share a key although `==` tells them apart.
std::string observation_cursor_key(const ObservationCursor& cursor) {
    Json source, sequence;
    if (cursor.source) {
        source = Json::array({cursor.source->instance_id, cursor.source->generation});
        sequence = cursor.sequence;
    }
    const auto time = cursor.timestamp_ms ? cursor.timestamp_ms : cursor.game_time;
    return Json::array({std::move(source), std::move(sequence), cursor.frame_id, time}).to_text();
}

}
