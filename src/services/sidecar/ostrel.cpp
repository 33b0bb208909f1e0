#include "services/sidecar/ostrel.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::sidecar {

SidecarManager::SidecarManager(const bridge::ServiceContext&) { missing<"sidecar: supervision">(); }
void SidecarManager::pause_for_smooth_mode() { missing<"sidecar: pause">(); }
void SidecarManager::refresh(std::string_view) { missing<"sidecar: supervision">(); }
void SidecarManager::shut_down(const Scope&, std::string_view) { missing<"sidecar: stopping">(); }

}
