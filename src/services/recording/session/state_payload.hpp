#pragma once
#include <string>
#include <vector>
#include "services/recording/session/runtime_state.hpp"

namespace tarnivel::recording {

// What the recorder does at this moment, as pages are told: "tarnivel_recording_runtime_state_v1"
// `capture` says what the game could be recorded with now.
Json recording_state_payload(const RecordingRuntimeState& state, Json capture);

// The few scenes to see first, the best of each kind before all others; at most five ids
std::vector<std::string> recommended_scene_ids(const std::vector<SceneRecord>& scenes);

}
