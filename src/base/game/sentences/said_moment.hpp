#pragma once
#include <optional>
#include "base/game/sentences/learned_reminder.hpp"

namespace tarnivel::sentences {

// When such a reminder is due; nothing where the sentence doesn't say who or what
std::optional<Conditions> conditions_of(const LearnedReminder& reminder, const std::vector<Word>& sentence);

bool tells_when(const Word& word);  // "low", "dragon": it may be part of a moment

// Whether words like this one stand beside such a moment without saying more about when
bool goes_with(std::string_view kind, const Word& word);

}
