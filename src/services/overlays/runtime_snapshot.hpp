#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::overlays {

// What the overlays show at this moment and why, as their pages get it. Null while nothing decides that.
Json build_overlay_runtime_snapshot(const bridge::ServiceContext& context, std::string_view reason);

// Tells the main overlay.
void emit_overlay_runtime_snapshot(const bridge::ServiceContext& context, std::string_view reason);

}
