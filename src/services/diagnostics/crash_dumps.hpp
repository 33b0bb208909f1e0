#pragma once
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// From now on this program leaves a dump when it crashes. Once, early at the start.
void register_crash_dumps();
bool crash_dumps_configured();  // whether that worked

// Which dumps there are, for support. Never fails.
Json build_minidump_index();

}
