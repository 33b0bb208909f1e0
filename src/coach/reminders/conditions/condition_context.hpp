#pragma once
#include <string_view>
#include "coach/reminders/conditions/truth.hpp"
#include "coach/reminders/engine/evaluation.hpp"

namespace tarnivel::coach {

// What a pass knows of the player
struct PassPlayer {
    const Json& entry;  // his own among all players
    std::string_view team;
    double game_time = 0;
};

// What conditions are held against
struct ConditionContext {
    const ReminderPass& pass;
    const PassPlayer& player;

    const Json& reading(std::string_view name) const { return pass.readings[name]; }
};

// Whether a condition holds, and what the rule's text can say of it
struct ConditionAnswer {
    Truth truth = Truth::unknown;
    Json facts = Json::object();
    const Json* player = nullptr;  // whom it speaks of, in the snapshot
};

}
