#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// How pages name the clips of a match, and where their files lie.
namespace tarnivel::commands {

// Fails with "invalid_game_id", "invalid_scene_id" or "invalid_replay_clip".
struct SceneId {
    std::int64_t game_id = 0;
    std::string scene;
};
Result<SceneId> read_scene_id(const Json& payload);
struct ClipId : SceneId {
    std::string clip;
};
Result<ClipId> read_clip_id(const Json& payload);

std::string scene_folder_name(std::string_view scene_id);  // fit for any disk, and another one for each scene
// Of one clip, below the folder for all of them: account, match, scene, clip
std::filesystem::path clip_folder(const std::filesystem::path& clips, std::string_view account_hash, const ClipId& id);

}
