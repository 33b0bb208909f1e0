#include "services/recording/documents/session_documents.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Result<> write_session_manifest(const RecordingSession&, const DocumentMoment&) {
    return missing<"recording: manifest">();
}
Result<> write_scene_index(const RecordingSession&, const DocumentMoment&) {
    return missing<"recording: scene index">();
}
Json playback_video_record(const RecordingSession&) { return missing<"recording: description of a video", Json>(); }
void reconcile_scene_index_playback(Json&, const std::filesystem::path&) {
    missing<"recording: videos of stored scenes">();
}
Json source_index_entry(const RecordingSession&, std::string_view, std::uint64_t) {
    return missing<"recording: index entries", Json>();
}
Json build_completed_recording_diagnostic(const RecordingSession&, std::string_view, std::uint64_t) {
    return missing<"recording: account of a recording", Json>();
}
Json normalize_completed_recording_diagnostic(const Json&) {
    return missing<"recording: account of a recording", Json>();
}

}
