#pragma once
#include "services/bridge/bridge_state.hpp"
#include "services/lcu/discovery.hpp"

// What the program tells its pages and local clients about the League client it looks for: LcuDetectorStatus.
namespace tarnivel::lcu {

struct DetectorView {
    const LcuConnection* connection = nullptr;  // the chosen client, if there is one
    bool transport_available = false;           // its events arrive
    bool account_ready = false;                 // it knows who has signed in
    Json current_summoner;
    std::size_t candidate_count = 0;
    std::size_t observed_process_count = 0;
    bool ambiguous = false;  // several clients, and the player hasn't chosen one
};
Json build_lcu_detector_status(const DetectorView& view);
void attach_discovery_sources(Json& status, const DiscoverySources& sources);
void mark_selection_required(Json& status);  // the client that was chosen has gone, others are there

Json lcu_detector_status(const bridge::BridgeState& state);

// Stores the record and tells the local WebSocket clients.
void set_lcu_detector_status(bridge::BridgeState& state, bool connected, Json status);

}
