#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>
#include "services/match_store/artifact_refs.hpp"
#include "services/match_store/derived_products.hpp"

// Replay clips: short videos of a match. Each match has one manifest that describes its clips; their files are
// artifacts of the kinds "replay_...".
namespace tarnivel::match_store {

// Where their files lie, within the data folder: among the recordings, but with a limit of their own.
inline constexpr std::string_view replay_clips_folder = "data/raw/replay";

inline constexpr std::string_view clip_manifest_consumer = "replay_clip_manifest";
DerivedProduct clip_manifest_product(const Json& manifest);

// Adds a clip to those of its match, in the place of an older one with its id, with its files. Fails with
// "replay_clip_manifest_invalid" where what is stored isn't of this match.
Result<> store_replay_clip(std::string_view account_key, std::int64_t game_id, const Json& clip,
                           const std::vector<ArtifactRef>& files);
Result<std::optional<Json>> read_replay_clip(std::string_view account_key, std::int64_t game_id,
                                             std::string_view scene_id, std::string_view clip_id);

// The player wants to keep a clip. None when the manifest doesn't have it. Without any file left, nothing is kept and
// nothing stored.
struct KeptClip {
    Json clip;
    std::int64_t files;
};
Result<std::optional<KeptClip>> set_replay_clip_retention(std::string_view account_key, std::int64_t game_id,
                                                          std::string_view scene_id, std::string_view clip_id);

// Marks those clips of the match that a stored review shows. Within the caller's transaction.
Result<> protect_reviewed_clips(Database& database, std::string_view account_key, std::int64_t game_id,
                                const std::vector<std::string>& clip_ids);

}
