#include "base/game/training_policy.hpp"
#include <atomic>
#include "base/core/failures.hpp"
#include "base/core/resources.hpp"

namespace tarnivel {

namespace {

bool read_training_policy() {
    const auto policy = json_resource("training/policy.json").as_bool();
    if (!policy) panic("valid training challenge policy");
    return *policy;
}

std::atomic_bool& training_policy() {
    static std::atomic_bool policy = read_training_policy();
    return policy;
}

}

bool training_challenges_offered() { return training_policy(); }
void offer_training_challenges(bool offered) { training_policy() = offered; }

}
