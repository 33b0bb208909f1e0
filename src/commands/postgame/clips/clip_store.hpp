#pragma once
#include "commands/postgame/clips/clip_recorder.hpp"
#include "commands/postgame/clips/clip_request.hpp"

// Clips that were filmed, as files and as records of their match
namespace tarnivel::commands {

// The record of a clip whose video has been checked. Fails with "replay_clip_path_outside_app_data" or
// "replay_clip_asset_unreadable".
Result<Json> describe_clip(const ClipRequest& request, const FilmedClip& filmed, const Json& vision,
                           std::int64_t now_ms);

// Stores it, so that it is found again and cleaned up one day. Returns it as it is stored then.
Result<Json> store_clip(const ClipRequest& request, const Json& clip);

// What a program that was killed has left: folders without the file that makes them a clip.
void remove_unfinished_clips(const std::filesystem::path& clips_folder);

// The video's file, which lies where clips lie and is the one that was filmed. Fails with "replay_clip_expired",
// "replay_clip_not_ready", "replay_clip_export_source_invalid", "replay_clip_asset_missing",
// "replay_clip_asset_unreadable" or "replay_clip_export_integrity_mismatch".
Result<std::filesystem::path> find_clip_video(const std::filesystem::path& data_folder, const Json& clip);
// The same for one that a page can't play: also its size and how it is divided.
Result<std::filesystem::path> verify_clip_video(const std::filesystem::path& data_folder, const Json& clip);

// Into a file that the player has chosen. Its old content stays until the copy is complete and right.
Result<> export_clip_video(const std::filesystem::path& data_folder, const std::filesystem::path& video,
                           std::string_view sha256, const std::filesystem::path& target);

}
