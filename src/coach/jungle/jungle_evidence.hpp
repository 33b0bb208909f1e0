#pragma once
#include "coach/jungle/lane_windows.hpp"

// What a jungler's tick knows, in documents for those who read along
namespace tarnivel::coach {

// Minions, health bars and portraits, with the lane that the camera looks at; null without any of them.
Json visual_lane_model(const Json& visual_evidence, std::string_view camera_lane, std::string_view camera_source);

struct JungleEvidenceSources {
    const Json& live_context;  // what others have told of the match lately
    std::string_view target_lane;
    const std::optional<LaneWindowRecord>& window;
    std::string_view camera_lane, camera_source;
    const Json& lane_pressure;
    const Json& visual_model;
    const Json& champions;
};
// What others tell of the jungle, completed by what this tick knows; null when there is neither.
Json jungle_runtime_evidence(const JungleEvidenceSources& sources);

}
