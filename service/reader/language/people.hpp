#pragma once
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// Makes one word of those that name one player, "their mid laner" or "对面的劫". Besides what they meant before it
// means a "person" as conditions name him, such as "敌方中单", "敌方「劫」", "对位" or "我", and where it fits also
// "self", "friend" (a teammate) or "foe" (an enemy), "rival" and "mate" (the same in the words of conditions about the
// map) and "jungler" (theirs).
std::vector<Word> join_people(std::vector<Word> words);

bool is_pronoun(const Word& word);                    // "he", but not "my opponent"
void take_side(Word& player, std::string_view side);  // "我方" or "敌方"

}
