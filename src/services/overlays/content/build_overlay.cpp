#include "services/overlays/content/build_overlay.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

bool build_overlay_requested(const bridge::BridgeState&, bool) { return missing<"overlays: build advice", bool>(); }
bool build_surface_available() { return missing<"overlays: build advice", bool>(); }
void prewarm_build_overlay() { missing<"overlays: build advice">(); }

}
