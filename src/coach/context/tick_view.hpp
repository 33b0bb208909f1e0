#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/shared_json.hpp"
#include "base/game/live_match.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::backend {
class Service;
}
namespace tarnivel::live_client {
class LiveClientPoll;
}
namespace tarnivel::sidecar {
class SidecarManager;
}

namespace tarnivel::coach {

class CoachJobQueue;

// What a tick reasons over, made once and read by every stage.
struct TickView {
    LiveMatch match;                      // what the game tells, with everybody's lane
    const Json& client_context;           // the League client's view, completed with the live lineup
    MatchRole role = MatchRole::unknown;  // the user's
    double game_time = 0;                 // seconds
    std::uint64_t now_ms = 0;
    std::string_view game_key;  // the game's id as text; empty when unknown

    // The game's own words, for those who store, send or show them; nobody judges by them.
    const Json& snapshot = match.told();

    // What the sidecar sees, as the first stage that asked was told: see observation_of_tick()
    struct Screen {
        std::string champion_key;
        SharedJson observation;
    };
    mutable std::optional<Screen> screen = {};
};

// What the coach's parts work with. All of it outlives them.
struct CoachServices : bridge::ServiceContext {
    sidecar::SidecarManager& sidecar;
    live_client::LiveClientPoll& live_client;
    backend::Service& backend;
    CoachJobQueue& jobs;
};

}
