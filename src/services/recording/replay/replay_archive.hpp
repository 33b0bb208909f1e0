#pragma once
#include "services/recording/session/recording_session.hpp"

// A review may run the coach's rules again over what was recorded, and needs the documents that they had then. Each
// recording keeps them beside its samples.
namespace tarnivel::recording {

// What a build of the program always has: its catalogues, its version and its source. The `snapshotId` names all that.
const Json& replay_static_inputs();

inline constexpr std::string_view official_archive_schema = "recording_official_archive_v1";

// Where the recording's first copy was made by another build, both stay.
Result<> archive_replay_context(const RecordingSession& session);

}
