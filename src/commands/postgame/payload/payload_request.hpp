#pragma once
#include "base/core/async.hpp"
#include "commands/postgame/payload/payload_preparation.hpp"

namespace tarnivel::commands {

// The payload of a match with all that goes with it, from the match's best sources: right after its end perhaps from
// the client's last screen alone. A request is the game's id, or {gameId, officialOnly, tier, includeMinimapTrack}.
// Without `success` the answer has an `error_code`. Fails only when the scope has ended.
Result<Json> load_postgame_payload(const bridge::ServiceContext& context, const Scope& scope, const Json& request);

}
