#pragma once
#include <optional>
#include <string_view>
#include "base/core/async.hpp"
#include "base/game/game_phase.hpp"
#include "services/recording/session/recording_session.hpp"

// The documents of a recording that are written anew as it goes on.
namespace tarnivel::recording {

struct DocumentMoment {
    std::string_view status = "recording";  // or "finished"
    GamePhase phase{};                      // of the game
    std::optional<std::string_view> stop_reason;
    std::uint64_t now_ms = 0;
};
Result<> write_session_manifest(const RecordingSession& session, const DocumentMoment& moment);
Result<> write_scene_index(const RecordingSession& session, const DocumentMoment& moment);

// Both, beside a recording that goes on: while the disk is busy they take longer than the next sample takes to come.
// Each writing tells all, so what comes during another is left out.
class RunningDocuments {
public:
    explicit RunningDocuments(TaskPool& tasks) : tasks_(tasks) {}
    // Fails as the writing before did.
    Result<> write(const RecordingSession& session, GamePhase phase, std::uint64_t now_ms);
    Result<> finish();  // before somebody else writes them

private:
    TaskPool& tasks_;
    Task task_;
    Guarded<Result<>> last_;
};

// How documents describe a recording's video: "tarnivel_playback_video_v1"
Json playback_video_record(const RecordingSession& session);

// Brings what a stored scene index says of the video into line with the file that is really there.
void reconcile_scene_index_playback(Json& scene_index, const std::filesystem::path& scene_index_file);
// A stored scene index in that state, the file itself left as it is; null when it can't be read.
Json read_present_scene_index(const std::filesystem::path& scene_index_file);

// What the index of all recordings says of this one
Json source_index_entry(const RecordingSession& session, std::string_view stop_reason, std::uint64_t now_ms);

// A short account of how a recording went: "tarnivel_completed_recording_diagnostic_v1"
Json build_completed_recording_diagnostic(const RecordingSession& session, std::string_view stop_reason,
                                          std::uint64_t now_ms);
Json normalize_completed_recording_diagnostic(const Json& stored);  // null when it is none

}
