#include "coach/runtime/coach_live_context.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

CoachLiveContext build_coach_live_context(const CoachServices&, GuardedLiveState&, Json) {
    return missing<"coach: picture of the moment", CoachLiveContext>();
}
std::optional<CameraLaneEvidence> camera_view_evidence(const Json&) {
    return missing<"coach: picture of the moment">();
}
std::optional<CameraLaneEvidence> jungle_runtime_evidence(const Json&) {
    return missing<"coach: picture of the moment">();
}

}
