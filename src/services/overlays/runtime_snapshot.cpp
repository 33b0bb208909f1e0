/*
 * Both functions pass on to one helper under the same label, and neither looks at its context or
 * reason.
 */
#include "services/overlays/runtime_snapshot.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

Json build_overlay_runtime_snapshot(const bridge::ServiceContext&, std::string_view) {
    return missing<"overlays: runtime snapshot", Json>();
}

void emit_overlay_runtime_snapshot(const bridge::ServiceContext&, std::string_view) {
    missing<"overlays: runtime snapshot">();
}

}
