#include "services/recording/documents/scene_events.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

std::uint64_t record_scene_events(RecordingSession&, const Json&) {
    return missing<"recording: scenes", std::uint64_t>();
}

}
