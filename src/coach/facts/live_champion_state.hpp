#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Who plays which lane on both sides, and in what shape: {ally: {"TOP": {level, healthPct, …}}, enemy: …}. Null without
// the player's team. The client context brings the draft's lanes and the user's corrections.
Json build_live_champion_state(const Json& snapshot, const Json& client_context, const Json& active_player);

}
