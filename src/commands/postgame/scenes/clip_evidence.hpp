#pragma once
#include "base/core/json.hpp"

// Clips that were filmed from a match's replay, as its scenes show them
namespace tarnivel::commands {

// Gives the scenes of the match's manifest their clips; one that is complete becomes the scene's video. A scene whose
// clip is gone says so. Without a manifest of clips, or with that of another match, nothing changes.
void collect_clip_evidence(Json& scene_manifest, const Json& clip_manifest);

Json with_replay_clip_urls(const Json& clip);  // addresses that pages may load, only of what was proved to be there

}
