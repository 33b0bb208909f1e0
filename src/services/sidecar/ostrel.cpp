#include "services/sidecar/ostrel.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::sidecar {

SidecarManager::SidecarManager(const bridge::ServiceContext&) { missing<"sidecar: supervision">(); }
void SidecarManager::pause_for_smooth_mode() { missing<"sidecar: pause">(); }
void SidecarManager::refresh(std::string_view) { missing<"sidecar: supervision">(); }
Json SidecarManager::match_context_active(std::uint64_t) const { return missing<"sidecar: match context", Json>(); }
Json SidecarManager::panel_sightings(const Json&, std::int64_t, std::uint64_t) const {
    return missing<"sidecar: sightings on the minimap", Json>();
}
void SidecarManager::shut_down(const Scope&, std::string_view) { missing<"sidecar: stopping">(); }

}
