#pragma once
#include <optional>
#include "base/game/sentences/learned_reminder.hpp"

namespace tarnivel::sentences {

// When such a reminder is due; nothing where the sentence doesn't say who or what
std::optional<Conditions> conditions_of(const LearnedReminder& reminder, const std::vector<Word>& sentence);

}
