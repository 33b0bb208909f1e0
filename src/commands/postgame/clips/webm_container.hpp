#pragma once
#include <cstdint>
#include <filesystem>
#include "base/core/result.hpp"

namespace tarnivel::commands {

// Whether a file has what a WebM video needs to be played: a picture track, and something in it. Looks only at how the
// file is divided, which is quick. Returns its size; fails with "replay_video_output_missing" or
// "replay_video_output_invalid".
Result<std::int64_t> check_webm_container(const std::filesystem::path& file);

}
