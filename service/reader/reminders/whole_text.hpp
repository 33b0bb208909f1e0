#pragma once
#include <span>
#include <string_view>
#include "service/reader/language/words.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

// "Press B | instead of walking home", "ward the river | around" the third minute: all of his clause but what tells of
// the moment
std::string_view whole_text(std::string_view text, std::span<const Word> sentence, const LeftOut& left);

}
