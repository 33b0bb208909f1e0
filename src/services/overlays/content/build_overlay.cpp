#include "services/overlays/content/build_overlay.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

bool build_overlay_requested(const bridge::BridgeState&, bool) { return missing<"overlays: build advice", bool>(); }
bool build_surface_available() { return missing<"overlays: build advice", bool>(); }
std::optional<Bounds> build_overlay_placement() { return missing<"overlays: build advice">(); }
void expire_build_overlay_preview() { missing<"overlays: build advice">(); }
void clear_build_overlay_preview() { missing<"overlays: build advice">(); }
void prewarm_build_overlay() { missing<"overlays: build advice">(); }

}
