#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// What recordings take, and whether there is room for more.
namespace tarnivel::recording {

struct PlaybackVideoState;

// All of them, with the limits that hold: "tarnivel_recording_storage_v1". May take a second.
Json build_recording_storage_policy(std::string_view active_session);

Json scan_recording_storage(std::size_t limit);  // the newest recordings in short, for diagnostics

// A video begins only with this much room, and ends before there is less than that.
inline constexpr std::uint64_t video_start_free_bytes = 5ull << 30, video_stop_free_bytes = 1ull << 30;

bool free_space_allows_playback_video(std::optional<std::uint64_t> free_bytes);  // to begin one
bool disk_space_allows_scene_snapshot(const PlaybackVideoState& video, std::optional<std::uint64_t> free_bytes);

}
