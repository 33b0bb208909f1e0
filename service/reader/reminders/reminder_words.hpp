#pragma once
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// The words of a sentence for a reminder, with people joined. What somebody takes back, or says of himself and not of a
// moment, means nothing any more.
std::vector<Word> words_of_reminder(std::string_view text);

}
