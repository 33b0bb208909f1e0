#pragma once
#include "base/core/async.hpp"

namespace tarnivel {
class Application;
}

namespace tarnivel::diagnostics {

// Writes what the areas report about themselves to the session's checkpoints, now and then.
void start_checkpoint_writer(Application& application, TaskPool& tasks);

// An immediate checkpoint, waited for; before the program ends.
Result<> request_checkpoint_write(const Scope& scope, bool forced);

}
