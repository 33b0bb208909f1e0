#pragma once

namespace tarnivel::diagnostics {

// Asks the system to keep a dump when this program crashes, for the current user.
void register_crash_dumps();

}
