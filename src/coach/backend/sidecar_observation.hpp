#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "services/sidecar/match_candidate.hpp"

// What the coach learns from the sidecar. Nothing while nobody is signed in, and nothing in smooth mode.
namespace tarnivel::coach {

// What it sees on the screen at this moment; its `availability` says whether that can be used. Who has a newer reading
// of the match than the last tick gives it.
Json fetch_ostrel_observation(const CoachServices& services, std::string_view champion_key, const Json& client_context,
                              const sidecar::MatchReading* newer = nullptr);
// The same for the stages of a tick, which all see the same: to tell it takes the sidecar longer than most of them.
SharedJson observation_of_tick(const CoachServices& services, const TickView& tick, std::string_view champion_key);
SharedJson usable_ostrel_observation(const CoachServices& services, const TickView& tick,
                                     std::string_view champion_key);  // null unless it can be used

Json current_ostrel_frame(const CoachServices& services);          // who pushes which lane, as it is now
Json current_ostrel_lane_priority(const CoachServices& services);  // the same over the last half minute

// Whether the sidecar can be used, and which run of it that is: `availability`, `sourceInstanceId`, `sourceGeneration`
Json ostrel_payload_block(const CoachServices& services);

}
