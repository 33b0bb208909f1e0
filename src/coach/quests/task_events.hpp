#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// A task earns points by events: each says which of the task's completion methods a piece of evidence satisfied, when,
// and how sure that is. The same evidence has the same id on every tick.
namespace tarnivel::coach {

Json build_task_event(std::string_view task_id, std::string_view method_id, const Json& evidence);
Json build_uncounted_task_event(std::string_view task_id, std::string_view method_id, const Json& evidence);

// The first of those with the same key stays, and all without one.
std::vector<Json> dedupe_task_events(std::vector<Json> events);

std::string task_event_hash(std::string_view text);  // 16 hexadecimal digits

// Whose tasks a plan holds: "TOP", "MID" …; "JUNGLE" where it doesn't say.
std::string_view quest_plan_role(const Json& plan);

}
