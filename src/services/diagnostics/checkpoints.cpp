#include "services/diagnostics/checkpoints.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::diagnostics {

void start_checkpoint_writer(Application&, TaskPool&) { missing<"diagnostics: checkpoint writer">(); }

Result<> request_checkpoint_write(const Scope&, bool) { return missing<"diagnostics: checkpoint on request">(); }

}
