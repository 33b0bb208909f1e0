#pragma once
#include <span>
#include <string_view>
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// "Press B | instead of walking home", "ward the river | around" the third minute: all of his clause but what tells of
// the moment, whose words begin at the places that it "held"
std::string_view whole_text(std::string_view text, std::span<const Word> sentence, std::span<const char* const> held);

}
