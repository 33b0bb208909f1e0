#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// The player's growth is measured by the chances that a match brings.
namespace tarnivel::telemetry {

void update_growth_observations(const bridge::ServiceContext& context, const Json& snapshot);

bool growth_wants_snapshot(const bridge::ServiceContext& context);
struct GrowthObservation {
    const Json& snapshot;
    const Json& player;
    std::string_view champion_key;
    const Json& sidecar_frame;  // null in smooth mode, and without a sidecar
};
void sync_growth_events(const bridge::ServiceContext& context, const GrowthObservation& observation);

}
