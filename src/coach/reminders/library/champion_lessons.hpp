#pragma once
#include <span>
#include <string>
#include "coach/reminders/rules/champion_books.hpp"

namespace tarnivel::coach {

// Makes of the lessons in a list of rules what the coach will say: those for other match-ups go, the one that fits best
// speaks for each moment, and what would be said at once follows one another. Lessons come first. Other rules stay.
void plan_book_rule_delivery(Json& rules, const ReminderBookContext& match,
                             std::span<const std::string> disabled_owners);

}
