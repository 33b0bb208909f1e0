#pragma once
#include <string_view>
#include "services/sidecar/sidecar_core.hpp"

namespace tarnivel::sidecar {

inline constexpr std::string_view periodic = "periodic";

// Decides whether the sidecar should run, and starts, pauses or stops it: it runs in matches of a signed-in player,
// but in Mayhem and in smooth mode, and for a while after them.
void reconcile_sidecar(const Scope& scope, SidecarCore& core, std::string_view reason);

}
