#pragma once
#include <span>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// The kind of moment that his words speak for where they rule out the one that was found: who is visible isn't missing,
// and a tower's health isn't his own. Empty where he says nothing of what was found, and of nothing else.
std::string_view fitting_kind(std::string_view kind, std::span<const Word> when);

}
