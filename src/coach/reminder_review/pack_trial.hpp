#pragma once
#include "base/core/async.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::coach {

// When the reminders of a pack would have spoken in the last five matches of the present player, at each density. The
// request brings it as a `code`, or several as `items`. Takes up to ten seconds; with `incomplete` the answer tells
// only of some matches. Changes nothing of the player's own library.
Result<Json> try_pack_on_last_matches(const settings::Settings& settings, const Json& request, const Scope& scope);

}
