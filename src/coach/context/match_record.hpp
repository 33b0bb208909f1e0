#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// The coach's one way to the recording of the match, which keeps what he decides, says and shows. Where nothing is
// recorded nobody keeps it. None of this waits, but for the last two.
namespace tarnivel::coach {

void keep_decision_event(const bridge::ServiceContext& context, Json event);
void keep_coach_note(const bridge::ServiceContext& context, Json note);
void keep_review_reminder_start(const bridge::ServiceContext& context, std::int64_t game_id, Json record);

// Begins to collect how a reminder looks and sounds; false when nobody does.
bool keep_reminder_delivery(const bridge::ServiceContext& context, std::string_view game_key, const Json& reminder);
void keep_reminder_rule(const bridge::ServiceContext& context, std::int64_t game_id, const Json& notice,
                        const Json& rule);

// What pages do with collected reminders: their pictures while a match runs, and their clips afterwards
Result<Json> capture_reminder(const bridge::ServiceContext& context, std::string_view window, const Json& payload,
                              const Scope& scope);
Result<Json> use_reminder_moments(const bridge::ServiceContext& context, const Json& payload, const Scope& scope);

}
