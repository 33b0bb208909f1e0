#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include "coach/reminders/library/champion_lessons.hpp"

// The program's own opening lessons are told card by card: the one whose level the player has reached, and one lesson
// for the whole match.
namespace tarnivel::coach {

// What was told of them in a match
struct TeachingCardState {
    struct Telling {
        std::string rule_id, event_key;
        std::uint64_t until_ms = 0;
    };
    std::optional<Telling> current;
    std::set<std::string, std::less<>> told;  // rules
    std::optional<std::string> lesson;        // whose cards were told first
};

// Plans all lessons of a match, and of the opening's cards leaves the one that is its turn. Gives the opening lesson
// that is told.
std::optional<std::string> select_teaching_card(Json& rules, const LessonMatch& match, const TeachingCardState& state,
                                                std::uint64_t now_ms);

void note_told_card(TeachingCardState& state, const Json& notice);              // a notice of such a card has fired
void clear_teaching_on_receipt(TeachingCardState& state, const Json& receipt);  // a line has ended, in whatever way

}
