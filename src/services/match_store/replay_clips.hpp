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

inline constexpr std::string_view clip_manifest_consumer = "replay_clip_manifest";
DerivedProduct clip_manifest_product(const Json& manifest);

Result<> store_replay_clip_artifacts(std::string_view account_key, std::int64_t game_id, const DerivedProduct& manifest,
                                     const std::vector<ArtifactRef>& files);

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
