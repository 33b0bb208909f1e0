#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"
#include "services/overlays/content/desired_overlays.hpp"
#include "services/overlays/places/monitor_areas.hpp"

// What the overlays show at this moment and why, in the one record that their pages and the diagnostics get.
namespace tarnivel::overlays {

class WindowMemoryStore;

struct SnapshotSources {
    const settings::Settings& settings;
    const bridge::BridgeState& bridge;
    const WindowMemoryStore* memories = nullptr;
};

Json compose_overlay_runtime_snapshot(const SnapshotSources& sources, const OverlayMoment& moment,
                                      const LabelSet& desired, std::string_view reason);

// The panel of a Mayhem match; outside of one its members go.
void add_mayhem_snapshot_fields(const SnapshotSources& sources, const Monitors& monitors, Json& snapshot);

// For those who ask: what the overlays' own pass last decided, brought up to date, or what it would decide.
Json build_overlay_runtime_snapshot(const bridge::ServiceContext& context, std::string_view reason);

// Tells the main overlay.
void emit_overlay_runtime_snapshot(const bridge::ServiceContext& context, std::string_view reason);

}
