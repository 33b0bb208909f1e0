#pragma once
#include <string_view>
#include "base/core/json.hpp"

// The advice for a fight belongs to one task of the plan that is about great monsters.
namespace tarnivel::coach {

bool is_live_resource_task(std::string_view task_id, const Json& task);

// What travels with the advice: "quest_bound_task_context_v1"
Json build_chain_trade_tasks(std::string_view task_id, const Json& task);
// The same of the task that it belongs to now; null without one. A task that is only watched binds advice on a fight,
// but isn't one to remind the player of.
enum class BoundTo : bool { any_task, active_task };
Json quest_bound_task_context(const Json& quest_state, BoundTo bound_to = BoundTo::any_task);

}
