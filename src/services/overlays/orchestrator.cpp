/*
 * Both start functions only call missing, each with its own feature name, and ignore the context.
 */
#include "services/overlays/orchestrator.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

void start_overlay_windows(const bridge::ServiceContext&) { missing<"overlays: orchestrator">(); }
void start_passive_overlay_pointer(const bridge::ServiceContext&) { missing<"overlays: passive pointer">(); }

}
