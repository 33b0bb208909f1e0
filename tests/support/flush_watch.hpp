#pragma once
#include "base/core/json.hpp"

namespace tarnivel::test {

// The files that a program's first thread has flushed to the disk so far. That takes seconds while the disk is busy,
// and holds up all the windows, which live on that thread.
Json flushed_by_first_thread();

}
