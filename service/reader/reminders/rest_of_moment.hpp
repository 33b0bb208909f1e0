#pragma once
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

// "When I'm in base | and have full health", "兵线进塔了 | 我不在线上": what the moment doesn't hold is watched
// together with the rest where it is one by itself, and else he hears that it is left out. Beside it "heard" is what he
// wants to hear.
void take_rest(Conditions& conditions, std::string_view heard, const std::vector<Word>& sentence);

}
