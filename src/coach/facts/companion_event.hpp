#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/game/live_match.hpp"

// What has just happened to the player, as the backend's companion is told: facts that it puts into words of its own.
namespace tarnivel::coach {

struct CompanionEvent {
    Json record;  // "tarnivel_runtime_companion_event_v1"
    double game_time = 0;
    std::uint64_t importance = 0;  // 45 to 95
};
// From a record of domain_events.hpp; none for what is long ago, or is no matter for a companion.
std::optional<CompanionEvent> build_companion_event(const LiveMatch& match, const Json& domain_event, MatchRole role,
                                                    double game_time);

}
