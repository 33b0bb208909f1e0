#include "services/recording/evidence_bundle/runtime_samples.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Json runtime_decision_sample(const Json&, std::size_t) {
    return missing<"recording: samples of what the coach decided", Json>();
}

}
