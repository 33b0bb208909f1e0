#pragma once
#include <optional>
#include <span>
#include <string>
#include "coach/reminders/rules/champion_books.hpp"

namespace tarnivel::coach {

// What lessons are chosen for
struct LessonMatch {
    const ReminderBookContext& context;
    std::span<const std::string> disabled_owners;  // champions, or "general"
    const Json& matchup = none;                    // what the program's own lessons say of the opponent

    static inline const Json none;
};

inline bool is_opening_card(const Json& rule) { return rule["teachingOrigin"].as_text() == "builtin_opening"; }

// Makes of the lessons in a list of rules what the coach will say: those for other match-ups go, the one that fits best
// speaks for each moment, and what would be said at once follows one another. The player's lessons come first, the
// program's own last. Of the openings only one stays, the preferred or else the first: that is given back. Other rules
// stay.
std::optional<std::string> plan_book_rule_delivery(Json& rules, const LessonMatch& match,
                                                   const std::optional<std::string>& preferred_opening = {});

// Which lessons would be told: {selected, overridden}, by the ids of whole lessons. Without a role, in any of them.
Json preview_book_selection(const Json& rules, const LessonMatch& match);

}
