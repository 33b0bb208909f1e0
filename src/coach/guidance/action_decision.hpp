#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// "status_action_decision_v1": what a status calls to do, in one form for all roles. Whoever shows, speaks or judges a
// status later finds it among the bubble's evidence.
namespace tarnivel::coach {

// What a status calls to do; null when it doesn't.
const Json& status_action_decision(const Json& status);
// Until when a status' call to act holds; 0 when it has none.
std::uint64_t action_decision_expires_at_ms(const Json& status);

std::string_view status_action_family(std::string_view state_key);  // "gank", "recall" …; "hold"

// The role's own decision, or what a jungler's status says without one; null when there is none.
Json status_role_decision(const Json& bubble, std::string_view role, std::string_view state_key,
                          std::string_view observation_key);

// What is called for, and where or against whom. Two statuses that agree in it are about the same thing.
struct StatusAction {
    std::string action, candidate;
    Json lane, champion, objective;
};
StatusAction status_action(const Json& role_decision, std::string_view state_key);

// When and on what a decision was made
struct DecisionMoment {
    std::string_view role, epoch, observation_key;
    std::uint64_t revision = 0, issued_at_ms = 0, observed_at_ms = 0, expires_at_ms = 0, now_ms = 0;
    double game_time = 0;
};
Json build_action_decision(const Json& role_decision, const StatusAction& action, std::string_view verdict,
                           Json missing_gates, const DecisionMoment& moment);

// Puts the decision into the status: into its bubble, its note, and how it is to be displayed.
void stamp_status(Json& status, Json bubble, const Json& decision, const DecisionMoment& moment);

}
