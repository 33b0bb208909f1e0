#include "services/recording/decision_context/recording_state.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Json build_recording_state(const Json*, std::int64_t) { return missing<"recording: state near a moment", Json>(); }

}
