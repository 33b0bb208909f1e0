#pragma once
#include <optional>
#include <string>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// "When I die, tell me | how far dragon is": he wants to know that, and not to hear these words. The table's "facts"
// has what can be told, and "fact_words" the words by which it is asked for.
struct AskedFact {
    std::string text;  // with a place that the match fills in, "Dragon in {dragon_in} seconds"; empty where it can't
    std::string_view why;   // what he has to know of it: a key of the table's texts
    bool is_usual = false;  // what is said of this moment anyway tells him
};
// Nothing where his words are to be said as they stand.
std::optional<AskedFact> fact_asked(std::string_view kind, std::string_view text, const std::vector<Word>& sentence,
                                    std::string_view language);

}
