/*
 * Writes the rows of a running match into the stream files of its capture and keeps the meta in
 * step with them. record_frame gets its capture from open(), which loads or begins it; decisions
 * and lost rows go only to what find() gives back. Every row passes append(), which redacts it,
 * holds it to the limits and counts it, and the meta is stored afterwards. The open captures are
 * shared by all of this, each with what it needs to pass over frames and events it has already
 * had.
 */
#include "services/telemetry/calibration/capture_recorder.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/atomic_file.hpp"
#include "base/core/data_folder.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/telemetry/calibration/capture_retention.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::size_t most_open = 6, most_events = 10'000;
// A row may take 2 MiB. The other two hold for a whole capture, over all its streams, and its
// bytes include those of its pictures.
constexpr std::uint64_t longest_row = 2 << 20, most_bytes = 120 << 20, most_rows = 49'000;

bool is_missing_entry(const Error& error) { return error.cause() == "not_found"; }

// The parent comes first, and each folder is checked before it is made private, so that nothing
// the check refuses gets changed. One that is missing is fine, as it is about to be made.
Result<> make_capture_root(const fs::path& root) {
    for (const fs::path& folder : {root.parent_path(), root}) {
        if (const auto sound = check_capture_root(folder); !sound && !is_missing_entry(sound.error())) return sound;
        TRY(make_private(folder));
    }
    return {};
}

CaptureMeta new_capture(const CapturePlace& place, std::uint64_t at_ms, double game_time) {
    CaptureMeta meta{.user = place.user,
                     .game_id = place.game_id,
                     .client_version = std::string(program_version),
                     .channel = std::string(release_channel()),
                     .created_at_ms = at_ms,
                     .updated_at_ms = at_ms,
                     .start_sec = game_time,
                     .end_sec = game_time,
                     .collection_policy = std::string(policy::with_pictures)};
    // Every stream is listed from the start, so that the stored counts also name the empty ones.
    for (const std::string_view name : stream::all) meta.counts.emplace(name, 0);
    // Derived only when a capture begins. Later openings take the salt from the stored meta, as
    // another time would give another hash.
    meta.players.redaction.salt = sha256_hex(fmt::format("{}:{}:{}", place.user, place.game_id, at_ms));
    return meta;
}

std::uint64_t rows_of(const CaptureMeta& meta) {
    std::uint64_t rows = 0;
    for (const auto& [name, count] : meta.counts) rows += count;
    return rows;
}

std::optional<double> usable_game_time(const Json& snapshot) {
    const auto time = snapshot["gameData"]["gameTime"].as_f64();
    const bool is_usable = time && std::isfinite(*time) && *time >= 0 && !snapshot["allPlayers"].items().empty();
    return is_usable ? time : std::nullopt;
}

// An id of 17 and one of "17" both become "17". An empty result means there is no usable id, and
// append_seen then writes nothing.
std::string id_of_seen_frame(const Json& seen) {
    const Json& id = first_present_key(seen, {"frame_id", "frameId"});
    if (id.is_text()) return std::string(text_of(id));
    return id.is_number() ? id.to_text() : "";
}

}

CaptureRecorder::OpenCapture* CaptureRecorder::find(const CapturePlace& place) {
    const auto found = open_.find(place.folder());
    if (found == open_.end()) return nullptr;
    // The entry goes with its folder, so that a later frame can begin the capture anew. A closed
    // capture keeps its entry and is only hidden from the caller.
    if (!check_capture_folder(place)) {
        open_.erase(found);
        return nullptr;
    }
    return found->second.meta.is_closed() ? nullptr : &found->second;
}

Result<CaptureRecorder::OpenCapture*> CaptureRecorder::open(const CapturePlace& place, std::uint64_t at_ms,
                                                            double game_time) {
    if (OpenCapture* known = find(place)) return known;
    // find() came back empty although the entry is still there, so the capture is closed: there is
    // nothing to load again.
    if (open_.contains(place.folder())) return nullptr;
    if (!is_capture_id(place.game_id)) return fail("invalid capture id");
    TRY(make_capture_root(place.root));
    // Leaves room for this capture by keeping one fewer than the most allowed.
    TRY(prune_captures(place.root, place.user, place.game_id, at_ms, most_captures - 1));

    auto meta = load_capture(place);
    // Only a missing meta may lead to a new capture. One that can't be read is reported, or the
    // new meta would be stored over it.
    if (!meta && !is_missing_entry(meta.error())) return std::unexpected(meta.error());
    if (!meta) {
        // What it belongs to is written before its first row, so that no end of the program leaves rows of nobody.
        meta = new_capture(place, at_ms, game_time);
        TRY(make_private(place.folder()));
        TRY(store_capture(place, *meta));
    }
    if (open_.size() >= most_open) {
        // Has to come before clear(), which drops the marks of what is still to be flushed.
        // Pointers from find() or open() end here too, while merely adding an entry to the map
        // leaves them valid.
        flush();
        open_.clear();
    }
    OpenCapture& opened =
        open_.emplace(place.folder(), OpenCapture{.place = place, .meta = *std::move(meta)}).first->second;
    return opened.meta.is_closed() ? nullptr : &opened;
}

Result<> CaptureRecorder::record_frame(const CapturePlace& place, const CalibrationFrame& frame,
                                       std::uint64_t lost_rows) {
    const Json& snapshot = *frame.snapshot;
    const auto game_time = usable_game_time(snapshot);
    if (!game_time) return {};
    OpenCapture* const capture = TRY(open(place, frame.at_ms, *game_time));
    if (!capture) return {};
    CaptureMeta& meta = capture->meta;
    // Has to come before any append, which redacts with the names known by then.
    meta.players.learn(snapshot);
    meta.count_dropped(lost_rows);
    meta.end_sec = std::max(meta.end_sec, *game_time);
    if (is_calibration_role(frame.role)) meta.role = frame.role;

    // Tries the gate on a copy. append() also succeeds when it drops a row over a limit, so only a
    // higher count proves that the snapshot was written; otherwise the old gate stays and the
    // sample isn't used up.
    SampleGate gate = capture->gate;
    if (gate.admit(frame.at_ms, *game_time)) {
        const std::uint64_t before = meta.rows(stream::snapshots);
        TRY(append(*capture, stream::snapshots, snapshot, frame.at_ms));
        if (meta.rows(stream::snapshots) > before) capture->gate = gate;
    }
    TRY(append_seen(*capture, frame));
    TRY(append_events(*capture, frame));
    return store_for_now(*capture);
}

// Written again with the next second of the match: to wait for the disk each time would only keep it busy beside the
// game.
Result<> CaptureRecorder::store_for_now(OpenCapture& capture) {
    TRY(store_capture(capture.place, capture.meta, {.flushes = false}));
    capture.is_flushed = false;
    return {};
}

// Also true while no capture is open.
bool CaptureRecorder::is_flushed() const {
    return std::ranges::all_of(open_, [](const auto& entry) { return entry.second.is_flushed; });
}

void CaptureRecorder::flush() {
    for (auto& [folder, capture] : open_)
        // The player may have deleted it meanwhile.
        if (!std::exchange(capture.is_flushed, true)) static_cast<void>(flush_capture(capture.place));
}

Result<> CaptureRecorder::append_seen(OpenCapture& capture, const CalibrationFrame& frame) {
    std::string id = id_of_seen_frame(frame.seen);
    if (id.empty() || id == capture.last_seen_frame) return {};
    TRY(append(capture, stream::health_frames, frame.seen, frame.at_ms));
    // After a failed append the old id stays, and the same frame may be tried again. A row dropped
    // over a limit counts as done.
    capture.last_seen_frame = std::move(id);
    return {};
}

Result<> CaptureRecorder::append_events(OpenCapture& capture, const CalibrationFrame& frame) {
    for (const Json& event : (*frame.snapshot)["events"]["Events"].items()) {
        if (capture.seen_events.size() >= most_events) return {};
        const Json* id = event.find("EventID");
        // An event is known by its EventID or, without one, by the hash of its text. insert()
        // tells whether it is new, so that an event repeated in later snapshots is written once.
        if (capture.seen_events.insert(id ? id->to_text() : sha256_hex(event.to_text())).second)
            TRY(append(capture, stream::events, event, frame.at_ms));
    }
    return {};
}

Result<> CaptureRecorder::record_decision(const CapturePlace& place, Json event, std::uint64_t at_ms) {
    OpenCapture* const capture = find(place);
    if (!capture) return {};
    CaptureMeta& meta = capture->meta;
    if (const std::string_view role = text_of(std::as_const(event)["role"]); is_calibration_role(role))
        meta.role = role;
    // A dropped row doesn't raise the count, so written numbers have no gaps: after 41 rows this
    // is 42, and if that one is dropped, the next event is 42 again.
    const std::uint64_t number = meta.rows(stream::decisions) + 1;
    event.set("eventId", fmt::format("calibration:{}:{}", place.game_id, number));
    event.set("sequenceNo", number);
    event.set("capturedAtUnixMs", at_ms);
    event.set("gameId", place.game_id);
    TRY(append(*capture, stream::decisions, event, at_ms));
    return store_for_now(*capture);
}

Result<> CaptureRecorder::add_lost_rows(const CapturePlace& place, std::uint64_t rows) {
    // With 0 rows nothing is looked up or stored.
    OpenCapture* const capture = rows > 0 ? find(place) : nullptr;
    if (!capture) return {};
    capture->meta.count_dropped(rows);
    return store_capture(place, capture->meta);
}

Result<> CaptureRecorder::append(OpenCapture& capture, std::string_view stream, const Json& value,
                                 std::uint64_t at_ms) {
    CaptureMeta& meta = capture.meta;
    const std::string row = sidecar::redact_capture_value(meta.players.redaction, value).to_text();
    // One more for the end of the line.
    const std::uint64_t size = row.size() + 1;
    // A row over a limit is counted as dropped and reported as success, so that the caller goes on
    // with its other streams. Callers that must know compare the row count.
    if (size > longest_row || meta.bytes + size > most_bytes || rows_of(meta) >= most_rows) {
        meta.count_dropped(1);
        return {};
    }
    const fs::path folder = capture.place.folder();
    // The file may be missing before its first row; anything else wrong with it stops the write.
    if (const auto file = capture_file(folder, stream); !file && !is_missing_entry(file.error()))
        return std::unexpected(file.error());
    TRY(append_line(folder / stream, row));
    // Counted only after the line is written, so that a failed write leaves the meta as it was.
    meta.bytes += size;
    ++meta.counts[std::string(stream)];
    meta.updated_at_ms = std::max(meta.updated_at_ms, at_ms);
    return {};
}

Result<> CaptureRecorder::record_upload_result(const CapturePlace& place, const UploadResult& result,
                                               std::uint64_t now_ms) {
    // Goes by the stored meta, so it works for captures that aren't open as well. A result for
    // another request than the noted one is turned away.
    auto meta = load_capture(place);
    if (!meta || !meta->upload || meta->upload->request_id != result.request_id)
        return fail("calibration_capture_not_found");
    if (!note_upload_result(*meta->upload, result, now_ms) || !store_capture(place, *meta))
        return fail("calibration_storage_failed");
    // An open capture has to take over the stored result, or its next store would write the old
    // upload state over it.
    if (const auto open = open_.find(place.folder()); open != open_.end()) open->second.meta = *std::move(meta);
    return {};
}

}
