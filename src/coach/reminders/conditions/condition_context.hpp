#pragma once
#include <optional>
#include <string_view>
#include "coach/reminders/conditions/reminder_pass.hpp"
#include "coach/reminders/conditions/truth.hpp"

namespace tarnivel::coach {

struct AliveCounts {
    int mine = 0, theirs = 0;
};

// What a pass knows of the player and his match, found out once for all rules
struct PassPlayer {
    const LivePlayer& me;
    std::string_view team;  // "ORDER" or "CHAOS"
    double game_time = 0;
    std::optional<double> latest_event;  // its number
    std::optional<AliveCounts> alive;    // only of two full teams in which nobody's state is in doubt
};

// What conditions are held against
struct ConditionContext {
    const ReminderPass& pass;
    const PassPlayer& player;

    const Json& reading(std::string_view name) const { return pass.reading(name); }
};

// Whether a condition holds, and what the rule's text can say of it
struct ConditionAnswer {
    Truth truth = Truth::unknown;
    Json facts = Json::object();
    const LivePlayer* player = nullptr;  // whom it speaks of
};

}
