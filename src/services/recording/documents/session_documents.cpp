#include "services/recording/documents/session_documents.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Result<> write_session_manifest(const RecordingSession&, const DocumentMoment&) {
    return missing<"recording: manifest">();
}
Result<> write_scene_index(const RecordingSession&, const DocumentMoment&) {
    return missing<"recording: scene index">();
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
