#pragma once
#include <optional>
#include <vector>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// How many seconds after something happens he wants to hear of it ("20 seconds after I respawn", "我复活20秒后"): taken
// off the sentence, which then says what happens.
std::optional<double> take_delay(std::vector<Word>& words);

}
