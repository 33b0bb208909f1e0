#pragma once
#include <optional>
#include <string>
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// "When I die, tell me | how far dragon is": he wants to know that, and not to hear these words. What the match can
// fill in is told with a place for it, "Dragon in {dragon_in} seconds"; an empty text where it can't. Nothing where his
// words are to be said as they stand.
std::optional<std::string> fact_asked(std::string_view kind, std::string_view text, const std::vector<Word>& sentence,
                                      std::string_view language);

}
