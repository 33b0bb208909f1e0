#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json_fields.hpp"
#include "services/recording/storage/stored_recordings.hpp"

// Takes the bulky parts out of one recording. What the review of a match needs stays: its documents, the coach's notes
// and decisions, and the files of scenes that are worth keeping.
namespace tarnivel::recording {

struct CleanupRules {
    std::uint64_t now_ms = 0;
    std::uint64_t older_than_ms = 0;  // only what last changed before that
    bool dry_run = false;
    bool include_telemetry = false;
    std::string_view spared_session;
};

struct SessionCleanup {
    StorageTotals removed;
    std::string_view skipped;  // why; empty when it wasn't
    Json report;
};

// What is removed, or would be in a dry run, is also taken off the session's list of files.
SessionCleanup clean_session(StoredSession& session, const CleanupRules& rules);

// Under which a scene may name its picture and its video
inline const Keys scene_frame_keys = {"representative_frame_path", "representativeFramePath",
                                      "representative_frame_planned_path", "representativeFramePlannedPath"};
inline const Keys scene_video_keys = {"video_path", "videoPath", "video_planned_path", "videoPlannedPath"};

// Whether clean-up must not delete the scene's files
bool scene_is_protected(const Json& scene);

}
