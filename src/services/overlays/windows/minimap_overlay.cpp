/*
 * Answers with one fixed result, whatever the context or the wanted visibility.
 */
#include "services/overlays/windows/minimap_overlay.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

Result<> show_minimap_overlay(const bridge::ServiceContext&, bool) {
    return missing<"overlays: the minimap's window, shown by hand">();
}

}
