#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"

// The moments of a match that are worth looking at again: "postgame_scene_manifest_v1".
namespace tarnivel::commands {

struct SceneSources {
    std::int64_t game_id = 0;
    const Json& payload;    // of a review; null when only the recording is known
    const Json& recording;  // recorded_match_artifacts
    const Json& clips;      // the manifest of replay clips, or null
    bool in_english = false;
};
Json build_scene_manifest(const SceneSources& sources);

// A manifest that was stored still fits what the recording has.
bool fits_recording(const Json& manifest, std::int64_t game_id, const Json& recording);

// For the service: without paths of this machine and what only pages read. For pages: with addresses of the videos.
Json scenes_for_service(Json manifest);
Json with_video_addresses(Json manifest);

}
