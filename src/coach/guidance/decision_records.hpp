#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// What remains of the coach's decisions: events in the recording of the match, and notes that the review reads.
namespace tarnivel::coach {

// Null when there is nothing to record.
Json build_status_bubble_runtime_event(const Json& status, std::string_view role, double game_time,
                                       std::string_view delivery_status);
void record_runtime_decision_event(const bridge::ServiceContext& context, Json event);

void publish_coach_note(const bridge::ServiceContext& context, const Json& status, std::string_view source);

// Among the chances that the player's growth is measured by
void record_native_jungle_call(const bridge::ServiceContext& context, std::int64_t game_id, double game_time,
                               const Json& call);

}
