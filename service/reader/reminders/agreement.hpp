#pragma once
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

// What was found by likeness has to agree with whom, which side and which state his words name: the same words, put
// otherwise, tell of the opposite.
namespace tarnivel::reader {

// The kind of moment that does: "Baron is taken" isn't that it has spawned, and "he has Flash" not that he has none
std::string_view agreeing_kind(std::string_view found, Part when);

// Leaves only those of whom such a moment is said: of "Kayn kills our ADC" the ADC dies, and of "their ADC is dead but
// the support lives" the support is alive.
void name_whom_it_meets(std::string_view kind, std::vector<Word>& when);

// "He has no Flash and | is low": he is the one who is low.
void carry_on(std::vector<Word>& when);

}
