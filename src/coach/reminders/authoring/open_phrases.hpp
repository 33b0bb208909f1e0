#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "coach/reminders/phrases/subject_phrases.hpp"

// A phrase may leave open whose jungler it is about, which role a champion plays, or which of two moments is meant. The
// player is asked for one after the other, and is only offered what a reminder can hold in the end.
namespace tarnivel::coach {

struct OpenPhrase {
    std::string_view question;          // the key of its text
    std::vector<PlayerPhrase> choices;  // none where nothing can be chosen
};
OpenPhrase what_is_open(std::string_view phrase);

// Whether a reminder can hold it as it stands, with any number for one that is still asked for
bool can_be_held(std::string_view phrase);
// The same, perhaps after another question
bool leads_on(std::string_view phrase);

// In the words in which it is known: a jungler who comes isn't seen as a laner is who leaves his lane.
std::string as_it_is_known(std::string phrase);

// "也许：A｜B" without the doubt: all that may be meant
std::vector<std::string> moments_in(std::string_view phrase);

}
