#pragma once
#include "coach/reminders/conditions/reminder_pass.hpp"

// Figures of the running match by their names, for what rules say and ask: "my_level", "enemy_mid_cs", "dragon_in", …
// What isn't known has no member.
namespace tarnivel::coach {

Json rule_metrics(const ReminderPass& pass);  // all of them; the match knows the player

// Only those of health and mana: the player's own, and what the health bars show of others
void fill_vitals_metrics(Json& metrics, const ReminderPass& pass);

// Whose health bars a rule needs, for a condition or its text
struct NeededBars {
    bool allies = false, enemies = false;
};
NeededBars needed_bars(const Json& rule);

}
