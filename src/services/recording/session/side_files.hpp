#pragma once
#include "base/core/async.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

// How the log speaks of lines that were dropped
struct SideFileStream {
    std::string_view fingerprint;
    std::string_view dropped;
};
inline constexpr SideFileStream coach_notes{"coach_note_queue:queue_full",
                                            "recording: coach note write queue unavailable"};
inline constexpr SideFileStream reminder_starts{"review_reminder_start_queue:queue_full",
                                                "recording: review reminder start queue unavailable"};
inline constexpr SideFileStream decision_events{"runtime_decision_event_queue:queue_full",
                                                "recording: runtime decision event write queue unavailable"};

// Writes what others hand a recording, in the order in which it came. Whoever hands it over never waits: what comes
// faster than the disk takes it is dropped.
class SideFileWriter {
public:
    explicit SideFileWriter(Clock& clock) : clock_(clock) {}

    void offer(SideFileRecord record, const SideFileStream& stream);

    void run(const Scope& scope);                           // until it was closed and all is written
    Result<> finish(const Scope& scope);                    // takes no more, and waits for what is there
    Result<> wait_until_written(const Scope& scope) const;  // until nothing waits to be written

private:
    void write(std::span<const SideFileRecord> batch);
    void no_longer_waiting(std::size_t count);

    Clock& clock_;
    Queue<SideFileRecord> queue_{128};
    mutable std::mutex waiting_lock_;
    mutable std::condition_variable_any written_;
    std::size_t waiting_ = 0;  // handed over and not written yet
    Latest<bool> done_;
};

// These complete what was handed over with what only the recording knows. Null when it isn't to be written.
Json coach_note_line(const RecordingSession& session, Json note, std::uint64_t now_ms);
Json reminder_start_line(const RecordingSession& session, Json record, std::uint64_t now_ms);
Json decision_event_line(const RecordingSession& session, Json event, std::uint64_t now_ms);  // counts it

// The file has a bound, and a line that is no news is left out.
Result<> write_life_sample(RecordingSession& session, const LifeObservation& life);

}
