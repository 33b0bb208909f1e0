#pragma once
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

// How much farm, gold, health or how high a level he means, where he says it otherwise: by the minute, by a price, or
// by what he still lacks
namespace tarnivel::reader {

// As the phrases of that kind of moment take them
void tell_amounts(std::string_view kind, std::vector<Word>& when);

// "Kayle can't fight before 6, so tell me at 5", "at 10 cs behind I tilt, at 20 tell me": the one by the request
void heed_called_amount(std::vector<Word>& when);

}
