#pragma once
#include "coach/lanes/status_evidence.hpp"

// What is changed in a status after its role's evaluator: a call to act becomes "prepare" when something that it rests
// on doesn't hold in this frame. The reasons go into its evidence.
namespace tarnivel::coach {

// A gank that only the number of minions made possible waits for their health; with nothing else to say, a dark
// entrance is worth a look. Null when there is no status.
Json refine_jungle_gank_status(Json status, const TopStatusEvidence* frame, const Json& visual_evidence,
                               std::uint64_t now_ms);

// The jungler's own health and resource must be ready.
void verify_jungle_self_state(Json& status, const SelfReadiness& readiness);

// The ally that an action depends on mustn't be losing health or going away.
void recheck_dependent_ally(Json& status, const TopStatusEvidence& frame, const Json& participation);

}
