/*
 * Builds one document for a match out of the minimap track files of its recordings. Track reads
 * each file line by line, drops frames that don't move forward in time, and sorts the rest into
 * segments. Unbroken stretches share a run number. A later frame may carry settlements, which add
 * positions to an earlier row while that row is still among the tracked ones. At the end the
 * segments are written as JSON, without those in which no row has a scope.
 */
#include "services/recording/minimap/review_track.hpp"
#include <algorithm>
#include <deque>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/recording/minimap/session_lines.hpp"
#include "services/recording/minimap/track_lines.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

namespace {

using Frame = MinimapTrackFrame;

constexpr std::size_t most_frames = 43'200, most_players = 10;
constexpr std::size_t most_settlements = 16, most_tracked = 16;

struct Row {
    std::uint64_t game_time_ms = 0;
    Frame::Scope scope = Frame::Scope::none;
    std::uint32_t run = 0;  // the same as long as the track is unbroken
    std::vector<Frame::Position> positions;
    std::vector<std::string> blocked;
};

struct Segment {
    std::string id;
    std::vector<Row> rows;
    std::map<std::uint64_t, Frame::Settlement> settled;  // by the game time of the row
};

// Only what goes on in time counts.
bool follows(const Frame& frame, const Frame& previous) {
    // Sequence numbers can be compared only within one source and generation; after a change the
    // two times alone decide.
    const bool same_source = frame.source == previous.source && frame.generation == previous.generation;
    return frame.captured_at_ms > previous.captured_at_ms && frame.game_time_ms > previous.game_time_ms &&
           (!same_source || frame.sequence > previous.sequence);
}

bool continues(const Frame& frame, const Frame& previous) {
    constexpr std::uint64_t longest_gap_ms = 400, most_apart_ms = 150;
    const std::uint64_t gap = frame.captured_at_ms - previous.captured_at_ms;
    // follows must have passed before this: it makes sure that the differences don't wrap. The
    // real and the game clock may drift by 150 ms: with a gap of 250 ms, 100 ms of game time
    // continues the run and 90 ms breaks it.
    return frame.bounds == previous.bounds && frame.source == previous.source &&
           frame.generation == previous.generation && frame.sequence - previous.sequence == 1 &&
           gap <= longest_gap_ms && ms_apart(gap, frame.game_time_ms - previous.game_time_ms) <= most_apart_ms;
}

bool settled_position_admissible(const Frame::SettledPosition& position, const Row& row,
                                 const std::vector<Frame::SettledPosition>& taken) {
    // A champion may stand in a row once. Whoever is in it already, is blocked there or was taken
    // earlier from the same settlement is refused, so the first position wins.
    const auto is_same = [&](const Frame::Position& other) { return other.champion == position.champion; };
    return sidecar::position_recovery_estimated(position.position_recovery, position.confidence_kind) ==
               position.estimated &&
           is_trackable(position) && std::ranges::none_of(row.positions, is_same) &&
           std::ranges::find(row.blocked, position.champion) == row.blocked.end() &&
           std::ranges::none_of(taken, is_same);
}

class Track {
public:
    void read(std::uint64_t game_id, const Json& recording) {
        File file;
        const std::string_view session = text_of(recording["sessionId"]);
        read_session_lines(recording, {session_files::minimap_track, largest_track_file}, [&](std::string_view text) {
            // The limit is for all recordings of the match together; false ends the reading of
            // this file.
            if (accepted_ == most_frames) return false;
            auto line = parse_track_line(text);
            // A negative id must be refused before the cast, which would turn it into a large
            // number.
            if (line && line->frame.game_id >= 0 && static_cast<std::uint64_t>(line->frame.game_id) == game_id &&
                track_frame_valid(line->frame) && is_segment_of(line->segment_id, session))
                add(file, *std::move(line));
            return true;
        });
    }

    Json document(std::uint64_t game_id) const;

private:
    struct Tracked {
        std::uint64_t source_frame_id = 0, captured_at_ms = 0;
        std::size_t row = 0;
    };
    // Where the reading of one file stands
    struct File {
        // An index and no pointer, as segments_ may move its items when it grows.
        std::optional<std::size_t> segment;
        std::optional<Frame> previous;
        std::uint32_t run = 0;
        std::deque<Tracked> tracked;  // the last frames, which may still be settled
    };

    bool enter_segment(File& file, const std::string& id) {
        if (file.segment && segments_[*file.segment].id == id) return true;
        // A segment can't be entered again once another has begun, nor from a second file. With
        // lines of A, B, A the last ones are dropped and B stays the current segment.
        if (std::ranges::find(segments_, id, &Segment::id) != segments_.end()) return false;
        file.segment = segments_.size();
        segments_.push_back({id, {}, {}});
        // The first frame of a segment has nothing to follow and doesn't raise the run, so run
        // numbers can be compared only within one segment.
        file.previous.reset();
        file.tracked.clear();
        return true;
    }

    void add(File& file, TrackLine line) {
        if (!enter_segment(file, line.segment_id)) return;
        Segment& segment = segments_[*file.segment];
        Frame& frame = line.frame;
        if (const auto& previous = file.previous) {
            if (!follows(frame, *previous)) return;
            if (!continues(frame, *previous)) ++file.run;
            // The ids of frames belong to their source, so a settlement from a new one must not
            // find the old rows.
            if (frame.source != previous->source || frame.generation != previous->generation) file.tracked.clear();
        }
        // Settlements come before the frame itself is tracked, so they can reach earlier rows but
        // not its own.
        for (std::size_t i = 0; i < std::min(frame.settled.size(), most_settlements); ++i)
            settle(segment, file.tracked, std::move(frame.settled[i]));
        if (frame.source_frame_id) {
            if (file.tracked.size() == most_tracked) file.tracked.pop_front();
            // The row is added just below, so the present size is its index. The oldest of 16
            // tracked frames makes room for it.
            file.tracked.push_back({*frame.source_frame_id, frame.captured_at_ms, segment.rows.size()});
        }
        segment.rows.push_back(
            {frame.game_time_ms, frame.scope, file.run, std::move(frame.positions), std::move(frame.blocked)});
        // The positions have been moved out by now; what is kept serves the comparison with the
        // next frame.
        file.previous = std::move(frame);
        ++accepted_;
    }

    // Adds to an earlier row what has been found out about it since.
    static void settle(Segment& segment, const std::deque<Tracked>& tracked, Frame::Settlement settlement) {
        // The id alone isn't enough: the time of capture must be the same too.
        const auto meant = std::ranges::find_if(tracked, [&](const Tracked& frame) {
            return frame.source_frame_id == settlement.source_frame_id &&
                   frame.captured_at_ms == settlement.captured_at_ms;
        });
        if (meant == tracked.end()) return;
        Row& row = segment.rows[meant->row];
        // A row is settled at most once, and the first settlement stays. The game time can be the
        // key because it rises from row to row within a segment.
        if (row.scope == Frame::Scope::none || segment.settled.contains(row.game_time_ms)) return;
        std::vector<Frame::SettledPosition> taken;
        for (auto& position : settlement.positions)
            if (settled_position_admissible(position, row, taken)) taken.push_back(std::move(position));
        // The limit counts estimated positions too, and the settlement is taken whole or not at
        // all: 7 positions in the row and 4 new ones make 11, so none is added.
        if (taken.empty() || row.positions.size() + taken.size() > most_players) return;
        // Estimated positions stay out of the row and are found only in the settlement, which has
        // both kinds. They are copied here because the list itself is moved below.
        for (const auto& position : taken)
            if (!position.estimated) row.positions.push_back(position);
        settlement.positions = std::move(taken);
        segment.settled.emplace(row.game_time_ms, std::move(settlement));
    }

    std::vector<Segment> segments_;
    std::size_t accepted_ = 0;
};

Json row_json(const Row& row) {
    Json::Items positions;
    for (const auto& position : row.positions) positions.push_back(position_json(position));
    // The fields have no names, so a reader depends on this order.
    return Json::array(
        {row.game_time_ms, static_cast<int>(row.scope), row.run, std::move(positions), Json(row.blocked)});
}

Json segment_json(const Segment& segment) {
    Json::Items rows;
    for (const Row& row : segment.rows) rows.push_back(row_json(row));
    Json document = Json::object({{"id", segment.id}, {"frames", std::move(rows)}});
    Json::Members settled;
    for (const auto& [time_ms, settlement] : segment.settled)
        settled.push_back({std::to_string(time_ms), settlement_json(settlement)});
    if (!settled.empty()) document.set("settled", Json::object_from(std::move(settled)));
    return document;
}

Json Track::document(std::uint64_t game_id) const {
    Json segments = Json::array();
    // A segment without any scope is left out, and if none remains the result is an empty value
    // instead of a document.
    for (const Segment& segment : segments_)
        if (std::ranges::any_of(segment.rows, [](const Row& row) { return row.scope != Frame::Scope::none; }))
            segments.push(segment_json(segment));
    if (segments.empty()) return {};
    return Json::object(
        {{"schemaVersion", "review_minimap_track_v1"}, {"gameId", game_id}, {"segments", std::move(segments)}});
}

}

Json build_review_minimap_track(std::uint64_t game_id, std::span<const Json> recordings) {
    // One track for all recordings, so the limit of frames and the rule against repeated segments
    // hold across them; the earlier recording wins.
    Track track;
    for (const Json& recording : recordings) track.read(game_id, recording);
    return track.document(game_id);
}

}
