#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/quests/quests_state.hpp"

// A plan is asked for when something has changed that it depends on, and not too often.
namespace tarnivel::coach {

// Starts a request for this key, if it is time for one: the ticket goes with it.
std::optional<QuestPlanTicket> admit_quest_plan_request(QuestsState& quests, const std::string& key,
                                                        std::string_view phase, std::uint64_t now_ms);

// Asks the backend for "quest_plan_v1". Ends early when the answer isn't wanted any more.
Result<Json> request_quest_plan(const CoachServices& services, const Scope& scope, const QuestPlanTicket& ticket,
                                Json context);

// Takes in what became of the request, and gives what the player is to be told of a new plan, or null. None when nobody
// waits for the answer any more.
std::optional<Json> settle_quest_plan_request(QuestsState& quests, const QuestPlanTicket& ticket, Result<Json> answer,
                                              std::uint64_t now_ms);

}
