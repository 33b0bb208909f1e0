/*
 * Completes the records that others hand a recording and appends them to its side files. The
 * functions that complete a record stamp it with the session's ids and give null for what isn't to
 * be written. Records enter through offer(), wait in a bounded queue and leave it in batches in
 * run(). A counter under its own lock follows them until their batch is dealt with;
 * wait_until_written() watches that counter, while finish() waits for run() to end. Life samples
 * bypass the queue: they are appended at once, and the session remembers the last one written.
 */
#include "services/recording/session/side_files.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/recording/documents/log_limiter.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/session/sample_cadence.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr std::size_t largest_batch = 16;
// The size is looked at before a line is added, so a file of exactly this size still gets one more
// and may end slightly above the bound.
constexpr std::uintmax_t largest_life_file = 6'289'408;
constexpr std::size_t longest_life_line = 2047;

// Players are written as arrays without keys, so readers depend on the order name, team, dead.
std::string life_line(const RecordingSession& session, const LifeObservation& life) {
    Json::Items players;
    for (const auto& player : life.players) players.push_back(Json::array({player.name, player.team, player.dead}));
    JsonWriter line;
    line.object()
        .member("gameId", session.identity.game_id)
        .member("sessionId", session.id)
        .member("segmentId", segment_id(session.id, session.segment))
        .member("timeMs", life.time_ms)
        .member("observedAtMs", life.observed_at_ms)
        .member("uncertaintyMs", life.uncertainty_ms)
        .member("players", std::move(players))
        .end();
    return line.text();
}

// A sample has to be observed later than the last one written. Within a segment its game time must
// also have moved on, so a paused game adds no lines; in a new segment any game time will do.
bool is_news(const RecordingSession& session, const LifeObservation& life) {
    const LifeState& known = session.life;
    if (!known.last) return true;
    return life.observed_at_ms > known.last->observed_at_ms &&
           (known.segment != session.segment || life.time_ms > known.last->time_ms);
}

// A change of life within a segment sets a hold that ends life_gap_ms after the sample. If samples
// at 59000 and 60000 differ, and the gap allows 1000 between them, it ends at 60000 + life_gap_ms.
// An unchanged sample leaves the hold as it was, and a new segment clears it.
void remember_life(RecordingSession& session, const LifeObservation& life) {
    LifeState& known = session.life;
    const bool same_segment = known.last && known.segment == session.segment;
    if (!same_segment)
        known.hold_until_ms.reset();
    else if (life.time_ms > known.last->time_ms && life.time_ms - known.last->time_ms <= life_gap_ms &&
             has_life_changed(*known.last, life))
        known.hold_until_ms = life.time_ms + life_gap_ms;
    known.last = life;
    known.segment = session.segment;
}

// What the decision said the last time, for events that are only written when they say something else.
bool repeats_last_signature(DecisionEvents& events, const Json& hints) {
    const std::string_view channel = trim(text_of(hints["dedupeChannel"]));
    const std::string_view signature = trim(text_of(hints["semanticSignature"]));
    if (hints["dedupeMode"].as_text() != "semantic_transition" || channel.empty() || signature.empty()) return false;
    // A new channel starts with an empty text, which can't equal a signature since empty ones were
    // turned away above. Signatures A, A, B, A in one channel therefore give three events: only
    // the second A is a repeat.
    std::string& last = events.signatures.try_emplace(std::string(channel)).first->second;
    if (last == signature) return true;
    last = signature;
    return false;
}

}

void SideFileWriter::offer(SideFileRecord record, const SideFileStream& stream) {
    {
        const std::lock_guard lock(waiting_lock_);
        // Counted before the record is in the queue. The other way round, run() could write it and
        // subtract it first, and the unsigned counter would wrap below zero.
        ++waiting_;
    }
    if (queue_.offer(std::move(record))) return;
    // The record was refused and run() will never see it, so its count is taken back here;
    // otherwise wait_until_written() would wait for it until its scope ends.
    no_longer_waiting(1);
    if (const auto held_back = admit_recording_diagnostic_log(stream.fingerprint, clock_.unix_ms_u64()))
        log::warn(target, stream.dropped, {{"error_code", "queue_full"}, {"suppressed_since_last", *held_back}});
}

// Waits for one record, then adds what is already there without waiting for more. With 20 records
// queued and none arriving, it writes 16 and then 4.
void SideFileWriter::run(const Scope& scope) {
    const AtExit done([&] { done_.close(); });
    while (auto first = queue_.pop(scope)) {
        std::vector<SideFileRecord> batch;
        batch.push_back(std::move(*first));
        while (batch.size() < largest_batch) {
            auto next = queue_.take();
            if (!next) break;
            batch.push_back(std::move(*next));
        }
        write(batch);
        // Counts the batch down even when writing failed: write() only logs that, and the lines
        // aren't tried again.
        no_longer_waiting(batch.size());
    }
}

void SideFileWriter::no_longer_waiting(std::size_t count) {
    {
        const std::lock_guard lock(waiting_lock_);
        waiting_ -= count;
    }
    written_.notify_all();
}

Result<> SideFileWriter::wait_until_written(const Scope& scope) const {
    std::unique_lock lock(waiting_lock_);
    return scope.wait(lock, written_, [&] { return waiting_ == 0; });
}

void SideFileWriter::write(std::span<const SideFileRecord> batch) {
    const Result<> written = append_side_file_batch(batch);
    if (written) return;
    // The code is part of the fingerprint, so one kind of failure that keeps coming back doesn't
    // silence the log for another.
    const std::string code = error_code_from_message(written.error().message());
    if (const auto held_back =
            admit_recording_diagnostic_log(fmt::format("coach_note_write:{}", code), clock_.unix_ms_u64()))
        log::warn(target, "recording: failed to append event stream",
                  {{"error_code", code}, {"write_count", batch.size()}, {"suppressed_since_last", *held_back}});
}

// Needs run() to be going elsewhere, since only its exit closes done_. No value is ever put there,
// so the error "closed" is the expected end; any other is passed on.
Result<> SideFileWriter::finish(const Scope& scope) {
    auto reader = done_.reader();
    queue_.close();
    const auto ended = reader.next(scope);
    if (!ended && ended.error().cause() != "closed") return std::unexpected(ended.error());
    return {};
}

Json coach_note_line(const RecordingSession& session, Json note, std::uint64_t now_ms) {
    if (!note.is_object()) return {};
    // Without a known game the note keeps whatever game_id it came with. The members set below
    // replace the note's own of the same name.
    if (session.identity.game_id) note.set("game_id", *session.identity.game_id);
    note.set("match_id", session.id);
    note.set("recording_path", recording_stored_path(session.folder, session.file(session_files::coach_notes)));
    note.set("recording_session_id", session.id);
    note.set("schema_version", "coach_note_v1");
    note.set("written_at_unix_ms", now_ms);
    return note;
}

Json reminder_start_line(const RecordingSession& session, Json record, std::uint64_t now_ms) {
    // Null passes as a record without details of its own; anything else that isn't an object is
    // turned away.
    if (!record.is_object() && !record.is_null()) return {};
    record.set("capturedAtUnixMs", now_ms);
    record.set("gameId", session.identity.game_id);
    record.set("recordingSessionId", session.id);
    return record;
}

Json decision_event_line(const RecordingSession& session, Json event, std::uint64_t now_ms) {
    if (!event.is_object()) return {};
    // Copied before it is erased: the hints steer the writing and aren't part of the written
    // event.
    const Json hints = std::as_const(event)["_recording"];
    event.erase("_recording");
    std::uint64_t number = 0;
    {
        const auto events = session.decision_events->lock();
        // One lock covers the comparison and the count, so two callers can't both pass with the
        // same signature. A repeat uses up no number: after event 4 it is dropped, and the next
        // new event is 5.
        if (repeats_last_signature(*events, hints)) return {};
        number = ++events->count;
    }
    const std::string id = fmt::format("runtime_decision:{}:{}", session.id, number);
    event.set("capturedAtUnixMs", now_ms);
    event.set("eventId", id);
    if (session.identity.game_id) event.set("gameId", *session.identity.game_id);
    event.set("recordingSessionId", session.id);
    event.set("sequenceNo", number);
    event.set("sourceRef", "recording.runtime_decision_events/" + id);
    return event;
}

Result<> write_life_sample(RecordingSession& session, const LifeObservation& life) {
    const std::filesystem::path file = session.file(session_files::life);
    if (!is_news(session, life) || !may_write_in(session.folder, file) || size_so_far(file) > largest_life_file)
        return {};
    const std::string line = life_line(session, life);
    // A line that is too long is left out and not remembered, so the next sample is still compared
    // with the last one written.
    if (line.size() > longest_life_line) return {};
    TRY(append_line(file, line));
    // Only after the append has succeeded. A sample that couldn't be written stays news and may be
    // offered again.
    remember_life(session, life);
    return {};
}

}
