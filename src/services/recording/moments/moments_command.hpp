#pragma once
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::recording {

struct Recorder;

// What the main window asks about the player's moments, by the request's `action`: "list", "intro", "enable", "delete",
// "folder", "copy", "share", and what clips.hpp does. `scope` says whose moments the page means; "list" alone can do
// without it, for pages that don't know it yet. Fails with a code that begins with "moments_".
Result<Json> moments_command(const Recorder& recorder, const Json& request, const Scope& scope);

}
