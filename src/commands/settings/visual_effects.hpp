#pragma once
#include "services/bridge/service_context.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/settings/visual_settings.hpp"

namespace tarnivel::commands {

// Tells the running parts what a change of the visual settings means for them. Those that don't exist are passed over.
void apply_visual_change(const bridge::ServiceContext& context, settings::RuntimeLoadPolicy& load_policy,
                         const settings::VisualChange& change);

}
