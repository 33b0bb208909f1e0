/*
 * Turns a minimap frame into one line of JSON and back, and judges whether a frame may be kept.
 * track_line writes positions and settlements in the same form that position_json and
 * settlement_json give to others. parse_track_line reads through a StrictReader, where one wrong
 * member spoils the whole line. Parsing doesn't call track_frame_valid, so limits such as the last
 * game time or the ten players have to be asked for separately.
 */
#include "services/recording/minimap/track_lines.hpp"
#include <algorithm>
#include <concepts>
#include <limits>
#include "base/core/json_fields.hpp"

namespace tarnivel::recording {

namespace {

using Frame = MinimapTrackFrame;
constexpr std::size_t most_players = 10, longest_source = 128;

// Adds one complete object to the array or document that the writer is in. track_line and
// settlement_json both use it, so a change of members here must be matched in StrictReader's
// overload for settlements.
void write_settlement(JsonWriter& line, const Frame::Settlement& settlement) {
    line.object()
        .member("sourceFrameId", settlement.source_frame_id)
        .member("capturedAtMs", settlement.captured_at_ms)
        .member("lagFrames", settlement.lag_frames)
        .key("positions")
        .array();
    for (const auto& position : settlement.positions)
        line.object()
            .member("champion", position.champion)
            .member("x", position.x)
            .member("y", position.y)
            .member("confidence", position.confidence)
            .member("positionRecovery", position.position_recovery)
            .member("confidenceKind", position.confidence_kind)
            .member("estimated", position.estimated)
            .end();
    // The first end closes the positions, the second the settlement itself.
    line.end().end();
}

// Reads members one by one, and remembers whether one wasn't as it must be.
class StrictReader {
public:
    bool all_read() const { return ok_; }

    void read(const Json& value, std::string& text) { keep(value.as_text(), text); }
    void read(const Json& value, bool& flag) { keep(value.as_bool(), flag); }
    void read(const Json& value, double& number) { keep(value.as_f64(), number); }
    void read(const Json& value, std::int64_t& number) { keep(value.as_i64(), number); }
    template <std::unsigned_integral T>
    void read(const Json& value, T& number) {
        const auto found = value.as_u64();
        // A number too large for its target counts as missing instead of being cut: 300 for an
        // 8-bit member fails, where a plain cast would store 44.
        keep(found && *found <= std::numeric_limits<T>::max() ? found : std::nullopt, number);
    }
    void read(const Json& value, Frame::Scope& scope) {
        std::uint8_t number = 0;
        read(value, number);
        // Takes allies as the highest scope there is. A scope added after it would be written by
        // track_line but refused here.
        ok_ &= number <= static_cast<std::uint8_t>(Frame::Scope::allies);
        scope = static_cast<Frame::Scope>(number);
    }
    void read(const Json& value, Frame::Position& position) {
        // A position is a bare array without names, so its length and order must stay those of
        // position_json: champion, x, y, confidence.
        ok_ &= value.size() == 4;
        read(value[0], position.champion);
        read(value[1], position.x);
        read(value[2], position.y);
        read(value[3], position.confidence);
    }
    void read(const Json& value, Frame::SettledPosition& position) {
        read(value["champion"], position.champion);
        read(value["x"], position.x);
        read(value["y"], position.y);
        read(value["confidence"], position.confidence);
        read(value["positionRecovery"], position.position_recovery);
        read(value["confidenceKind"], position.confidence_kind);
        read(value["estimated"], position.estimated);
    }
    void read(const Json& value, Frame::Settlement& settlement) {
        read(value["sourceFrameId"], settlement.source_frame_id);
        read(value["capturedAtMs"], settlement.captured_at_ms);
        read(value["lagFrames"], settlement.lag_frames);
        read(value["positions"], settlement.positions);
    }
    template <class T>
    void read(const Json& list, std::vector<T>& values) {
        ok_ &= list.is_array();
        // The item is added before it is read, so a bad one leaves a half-filled value in the
        // list. That does no harm as long as the caller drops everything when all_read() is false.
        for (const Json& item : list.items()) read(item, values.emplace_back());
    }
    template <class T>
    void read_if_present(const Json& value, T& target) {
        // A null leaves the target at its default and isn't a mistake. track_line leaves out
        // "blocked" and "settled" when they are empty, and such lines must still be read.
        if (!value.is_null()) read(value, target);
    }
    void read_if_present(const Json& value, std::optional<std::uint64_t>& number) {
        if (!value.is_null()) read(value, number.emplace());
    }
    void read_if_present(const Json& value, std::optional<sidecar::MinimapBox>& box) {
        box = sidecar::read_minimap_box(value);
        // No box is fine where the value is null, as track_line writes it for a frame without
        // bounds. Anything else that yields no box fails the line.
        ok_ &= box || value.is_null();
    }

private:
    void keep(const auto& found, auto& target) {
        // Once false, this stays false: later members are still read but can't make up for an
        // earlier one. A value that isn't found leaves the target as it was.
        ok_ &= found.has_value();
        if (found) target = static_cast<std::remove_reference_t<decltype(target)>>(*found);
    }

    bool ok_ = true;
};

}

bool track_frame_valid(const Frame& frame) {
    const bool has_scope = frame.scope != Frame::Scope::none;
    // A frame with a scope needs valid bounds and may have up to ten positions. Without a scope it
    // may have no positions at all, and its bounds aren't looked at. Blocked champions are allowed
    // either way, up to ten. One bad position or identifier refuses the whole frame.
    return frame.game_time_ms <= sidecar::last_game_ms && frame.captured_at_ms != 0 && frame.sequence != 0 &&
           !frame.source.empty() && frame.source.size() <= longest_source &&
           (!has_scope || (frame.bounds && sidecar::minimap_box_valid(*frame.bounds))) &&
           frame.positions.size() <= (has_scope ? most_players : 0) && frame.blocked.size() <= most_players &&
           std::ranges::all_of(frame.positions, is_trackable) &&
           std::ranges::all_of(frame.blocked, sidecar::is_compact_identifier);
}

bool is_trackable(const Frame::Position& position) {
    // A confidence of 0 is refused and 1 is allowed. NaN fails these comparisons too.
    return sidecar::is_compact_identifier(position.champion) && position.x <= sidecar::last_map_unit &&
           position.y <= sidecar::last_map_unit && position.confidence > 0 && position.confidence <= 1;
}

Json position_json(const Frame::Position& position) {
    return Json::array({position.champion, position.x, position.y, position.confidence});
}

Json settlement_json(const Frame::Settlement& settlement) {
    JsonWriter text;
    write_settlement(text, settlement);
    // Goes through text to reuse write_settlement, so that the members are named in one place
    // only. Null if the text can't be parsed.
    return parse_json(text.text()).value_or(Json());
}

// The line has no line break at its end; whoever puts several together must add them. Missing
// bounds are written as null, while "blocked", "sourceFrameId" and "settled" are left out when
// there is nothing to say.
std::string track_line(const Frame& frame, std::string_view segment_id) {
    JsonWriter line;
    line.object()
        .member("segmentId", segment_id)
        .member("gameId", frame.game_id)
        .member("capturedAtMs", frame.captured_at_ms)
        .member("gameTimeMs", frame.game_time_ms)
        .member("source", frame.source)
        .member("generation", frame.generation)
        .member("sequence", frame.sequence)
        .member("bounds", frame.bounds ? Json(Json::Items(frame.bounds->begin(), frame.bounds->end())) : Json())
        .member("scope", static_cast<int>(frame.scope))
        .key("positions")
        .array();
    for (const auto& position : frame.positions) line.value(position_json(position));
    // Closes the positions, so that the members after it belong to the frame again.
    line.end();
    if (!frame.blocked.empty()) line.member("blocked", frame.blocked);
    if (frame.source_frame_id) line.member("sourceFrameId", *frame.source_frame_id);
    if (!frame.settled.empty()) {
        line.key("settled").array();
        for (const auto& settlement : frame.settled) write_settlement(line, settlement);
        line.end();
    }
    return line.end().text();
}

std::optional<TrackLine> parse_track_line(std::string_view text) {
    // Text that isn't JSON becomes null here. The required members are then missing, and the
    // result is none.
    const Json line = parse_json(text).value_or(Json());
    TrackLine read;
    Frame& frame = read.frame;
    StrictReader reader;
    reader.read(line["segmentId"], read.segment_id);
    reader.read(line["gameId"], frame.game_id);
    reader.read(line["capturedAtMs"], frame.captured_at_ms);
    reader.read(line["gameTimeMs"], frame.game_time_ms);
    reader.read(line["source"], frame.source);
    reader.read(line["generation"], frame.generation);
    reader.read(line["sequence"], frame.sequence);
    reader.read_if_present(line["bounds"], frame.bounds);
    reader.read(line["scope"], frame.scope);
    reader.read(line["positions"], frame.positions);
    reader.read_if_present(line["blocked"], frame.blocked);
    reader.read_if_present(line["sourceFrameId"], frame.source_frame_id);
    reader.read_if_present(line["settled"], frame.settled);
    return reader.all_read() ? std::optional(std::move(read)) : std::nullopt;
}

}
