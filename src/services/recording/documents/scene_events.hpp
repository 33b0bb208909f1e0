#pragma once
#include <cstdint>
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

// Makes scenes of what the game tells and wasn't told before; returns how many.
std::uint64_t record_scene_events(RecordingSession& session, const Json& snapshot);

}
