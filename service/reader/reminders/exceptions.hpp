#pragma once
#include <span>
#include <vector>
#include "service/reader/language/words.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

// "Fight at level 6 | unless I'm low": whether that moment is the one that he excepts
bool is_excepted(const LeftOut& left, std::span<const Word> sentence);

// The same, where it's said beside another moment: so it would come just when it shall not.
bool is_opposite(const LeftOut& left, const std::vector<Word>& sentence);

// "Every objective except | grubs": the same of words that he might want to hear
bool is_excepted(std::string_view text, std::span<const Word> sentence);

// "Stay home unless I have 1300 gold" leaves nothing out: he hears when he has.
void forget_exception(LeftOut& left, std::span<const Word> sentence);

// What tells of the moment: without the exception, unless that is all he says of it. "Don't fight unless baron is up"
// means that one.
std::vector<Word> without_exception(const std::vector<Word>& sentence);

}
