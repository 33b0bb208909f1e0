#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "coach/context/status_bubble.hpp"

// Lights: a colour ("go", "prepare", "danger", "stable", "muted") and a short label for one thing that the coach
// watches.
namespace tarnivel::coach {

// Whether a bubble is remembered as the last light. For a support only the support's own statuses are.
bool status_light_eligible(const Json& bubble);

// A task of the match plan
struct QuestTaskLight {
    std::string_view key, kind;
    std::string_view lane;    // "top", "mid" or "bot"; else empty
    std::string_view status;  // "active", "completed" …
    std::string_view label;
    bool is_muted = false;
};
// From what the jungle's evaluators say about the task's lane or objective, else from the task's own state. The verdict
// may be null.
Json status_light_lane_keys(const QuestTaskLight& task, const Json& jungle_state, const Json& verdict);

}
