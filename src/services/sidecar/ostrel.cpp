/*
 * Hands the match's snapshot on to the state behind `match_`, which is reached through its lock.
 */
#include "services/sidecar/ostrel.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::sidecar {

SidecarManager::SidecarManager(const bridge::ServiceContext&) { missing<"sidecar: supervision">(); }
void SidecarManager::pause_for_smooth_mode() { missing<"sidecar: pause">(); }
void SidecarManager::refresh(std::string_view) { missing<"sidecar: supervision">(); }
void SidecarManager::update_match(const Json& snapshot, const WatchedGame& game, std::uint64_t now_ms) {
    // The guard from lock() is a temporary that lives to the end of this statement, so the lock is
    // held throughout update_match_state and released as soon as that returns.
    update_match_state(*match_.lock(), snapshot, game, now_ms);
}
Json SidecarManager::match_context_active(std::uint64_t) const { return missing<"sidecar: match context", Json>(); }
Json SidecarManager::panel_sightings(const Json&, std::int64_t, std::uint64_t) const {
    return missing<"sidecar: sightings on the minimap", Json>();
}
Json SidecarManager::health_payload() const { return missing<"sidecar: its health", Json>(); }
void SidecarManager::shut_down(const Scope&, std::string_view) { missing<"sidecar: stopping">(); }

}
