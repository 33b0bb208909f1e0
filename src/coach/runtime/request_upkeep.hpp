#pragma once
#include <vector>
#include "coach/runtime/coach_runtime.hpp"

// Every tick: requests to the backend that no longer fit the match are cancelled, and what they had shown goes away.
namespace tarnivel::coach {

void sync_mainline_request_context(CoachRuntime& coach, const TickView& tick);
void sync_mainline_request_state(CoachRuntime& coach);                    // the game can't be read
void update_plan_key_context(CoachRuntime& coach, std::string plan_key);  // between two ticks
void drain_mainline_memory(CoachRuntime& coach);                          // nobody knows yet which match this is

void apply_coach_memory_updates(CoachRuntime& coach, const std::vector<MemoryUpdate>& updates);

// Takes the status away, and says why. Without a time of its own it happens at that of the last tick.
void display_status_reason(CoachRuntime& coach, std::string_view reason, std::string_view role = {},
                           std::optional<double> game_time = {});

}
