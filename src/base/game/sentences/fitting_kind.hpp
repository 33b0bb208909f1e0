#pragma once
#include <span>
#include "base/game/sentences/learned_reminder.hpp"

namespace tarnivel::sentences {

// What is said in the same words as its opposite, or of others as of oneself, has to agree with who does it and with
// what is said of it: "they lose a tower", "Mundo is 6", "both are visible". Where that leaves a doubt, the player is
// asked, and about what his words say.
void fit_kind(LearnedReminder& reminder, std::span<const Word> when);

}
