#pragma once
#include "platform/tracker/window_info.hpp"
#include "services/recording/video/free_space_probe.hpp"

// What decides whether a recording's video is started, goes on or ends.
namespace tarnivel::recording {

enum class DiskVerdict { proceed, cleanup_needed, wait, stop };
DiskVerdict classify_video_disk_space(std::string_view status, const FreeSpace& space);

bool is_transient_video_start_failure(std::string_view reason);  // another start may go better

// Why this window can't be captured as the game's; empty when it can.
std::string obstacle_to_capture(const std::optional<WindowInfo>& window);

}
