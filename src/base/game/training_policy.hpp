#pragma once

namespace tarnivel {

// Whether players are offered training goals at all: what resources/training/policy.json says.
bool training_challenges_offered();

// Whatever the policy says; only tests do this.
void offer_training_challenges(bool offered);

}
