#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// Between two ticks the sidecar sees the minimap several times. What it sees of the enemies is remembered at once.
namespace tarnivel::coach {

// What the last tick knew, for sightings that come before the next one.
struct SightingContext {
    LiveMatch match;
    std::shared_ptr<const Json> client_context;  // the tick's own
    std::uint64_t taken_at_ms = 0;
    double game_time = 0;
    std::string game_key;
    MatchRole role = MatchRole::unknown;
};

// What was learned, for the sighting pass that follows.
struct PendingSighting {
    std::string game_key;
    MatchRole role = MatchRole::unknown;
    Json evidence;
    bool from_minimap = false;
};

struct SightingForwarding {
    std::shared_ptr<const SightingContext> context;  // none outside a match
    std::optional<PendingSighting> pending;
    std::uint32_t evidence_updates = 0, minimap_updates = 0;  // since the last heartbeat
};

// For every new observation. Whether anything was learned from it.
bool forward_sidecar_sightings(const CoachServices& services, GuardedLiveState& live);

}
