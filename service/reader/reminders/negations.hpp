#pragma once
#include <string>
#include <string_view>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// What the player is to hear, for the words that a reader found in his sentence. They keep the "no" that he put on
// them: in "don't let me fight" and "别让我在残血的时候接团" he wants to hear "don't fight" and "别接团". Whatever
// reads a reminder, its words come through here, so that none can tell him the opposite.
std::string with_its_no(Part sentence, std::string_view wanted);

// Those words with the second no before them: "别让我太久 | 不回城" forbids not to recall.
std::string_view with_second_no(Part sentence, std::string_view wanted);

// "Don't tell me about dragon", "remove the one for dragon": he wants no new reminder.
bool wants_silence(Part sentence);

}
