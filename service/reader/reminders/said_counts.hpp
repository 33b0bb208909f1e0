#pragma once
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

// How many are dead, out of sight or near, and how many buildings have fallen: he may as well say how many are left.
namespace tarnivel::reader {

// As the phrases of that kind of moment count them
void tell_counts(std::string_view kind, std::vector<Word>& when);

// "They have | 3 | alive and Baron is up": two are dead.
std::vector<Word> counted(std::string_view kind, Part part);

}
