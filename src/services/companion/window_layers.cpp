#include "services/companion/window_layers.hpp"
#include "base/core/missing.hpp"
#include "services/companion/companion_desktop.hpp"

namespace tarnivel::companion {

Json apply_companion_window_layers(const bridge::ServiceContext&, std::string_view) {
    return missing<"companion: layers of its windows", Json>();
}

}
