#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"
#include "services/recording/minimap/life_samples.hpp"

namespace tarnivel::commands {

struct LifeSources {
    std::int64_t game_id = 0;
    const Json& teams;                             // of the match's context
    std::span<const Json> samples;                 // what the game told, in its order
    std::span<const recording::LifeSample> lives;  // closer together; where they reach, the samples don't count
    const Json& timeline;                          // the official one, or null
};
// Who was dead from when to when, and who came back or teleported, to be shown beside a match's video:
// "review_minimap_events_v1". Null when nothing is known of that, or not for sure who is who.
Json postgame_life_events(const LifeSources& sources);

}
