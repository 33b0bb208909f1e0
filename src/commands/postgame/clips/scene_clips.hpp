#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/result.hpp"

namespace tarnivel::commands {

// The stored scenes of a match show its clips as they are now. Fails with "replay_scene_manifest_unavailable" where no
// scenes are stored.
Result<> refresh_scene_clips(std::string_view account_key, std::int64_t game_id);

// The same, once clips have been cleaned up; a match without scenes has nothing to show.
void forget_cleaned_clips(std::string_view account_key, std::int64_t game_id);

}
