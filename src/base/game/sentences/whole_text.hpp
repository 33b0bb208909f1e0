#pragma once
#include <span>
#include <string_view>
#include "base/game/sentences/moments.hpp"
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// "Press B | instead of walking home", "ward the river | around" the third minute: all of his clause but what tells of
// the moment
std::string_view whole_text(std::string_view text, std::span<const Word> sentence, const LeftOut& left);

}
