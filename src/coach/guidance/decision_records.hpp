#pragma once
#include <cstdint>
#include <string_view>
#include "coach/guidance/guidance_card.hpp"
#include "services/bridge/service_context.hpp"

// What remains of the coach's decisions: events in the recording of the match.
namespace tarnivel::coach {

// What every event of one kind says of itself
struct RuntimeEventKind {
    std::string_view name, category, logical_path, source_schema, authority_tier, epistemic_scope;
};
Json runtime_decision_event_envelope(const RuntimeEventKind& kind, std::string_view delivery_status,
                                     std::uint64_t game_time_ms);

// The game's time is in seconds, for a status that has none of its own.
Json build_status_bubble_runtime_event(const Json& status, std::string_view fallback_role, double game_time,
                                       std::string_view delivery_status);
Json build_live_guidance_runtime_event(const Json& tip, std::string_view trigger);
Json build_quest_runtime_state_event(const Json& quest_state);
Json build_teamfight_runtime_event(const Json& taskbar);
Json build_status_clear_runtime_event(const StatusClear& clear);  // of one that has a time
void record_runtime_decision_event(const bridge::ServiceContext& context, Json event);

// Seconds of the game as whole milliseconds
std::uint64_t game_time_ms(double game_time);

// Among the chances that the player's growth is measured by
void record_native_jungle_call(const bridge::ServiceContext& context, std::int64_t game_id, double game_time,
                               const Json& call);

}
