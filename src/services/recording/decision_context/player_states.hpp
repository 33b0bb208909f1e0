#pragma once
#include "base/core/json.hpp"
#include "services/recording/decision_context/evidence_values.hpp"

namespace tarnivel::recording {

// All players of a recorded sample, from the recording player's side and without their names; and who is meant by a
// name that stands elsewhere in it
struct SnapshotPlayers {
    Json states = Json::array();
    ActorRefs refs;
};
SnapshotPlayers snapshot_player_states(const Json& sample);

}
