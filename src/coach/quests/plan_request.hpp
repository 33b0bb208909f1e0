#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/result.hpp"
#include "coach/quests/quests_state.hpp"

// A plan is asked for when something has changed that it depends on, and not too often.
namespace tarnivel::coach {

// Starts a request for this key, if it is time for one: the ticket goes with it.
std::optional<QuestPlanTicket> admit_quest_plan_request(QuestsState& quests, const std::string& key,
                                                        std::string_view phase, std::uint64_t now_ms);

// Takes in what became of the request. False when nobody waits for it any more.
bool settle_quest_plan_request(QuestsState& quests, const QuestPlanTicket& ticket, Result<Json> answer);

}
