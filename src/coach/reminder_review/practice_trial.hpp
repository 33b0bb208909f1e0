#pragma once
#include "base/core/async.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::coach {

// Whether a reminder that the player makes from a moment of a match would have come in time for it: {available,
// unavailableReason, gameTimes, leadAlertSec, leadSec, …}. The request has `gameId`, `rule` and perhaps `anchorTimeMs`.
// Takes up to ten seconds.
Result<Json> try_rule_on_match(const settings::Settings& settings, const Json& request, const Scope& scope);

}
