#pragma once
#include "base/core/async.hpp"

namespace tarnivel::updates {

// Before the main window shows: installs a newer version of the program when there is one, and then doesn't return.
// Never during a match, and no failure keeps the program from starting.
Result<> update_before_start(const Scope& scope);

}
