#pragma once
#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::coach {

// What a reminder's text says, in a form that can be compared. Make it once for each text. All lists are sorted, and
// hold nothing twice.
struct SimilarityProfile {
    using Tags = std::vector<std::string_view>;

    std::string compact;               // what is left without fillers, marks and blanks
    std::vector<std::string> bigrams;  // neighbouring characters of a Chinese text
    std::vector<std::string> tokens;   // English words that mean something
    Tags places, objectives, subjects, intents;
    Tags halves, sides;                     // of the map: top or bottom, and the player's own or the other
    std::size_t length = 0, cjk_count = 0;  // characters of the compact text, and the Chinese ones among them
    bool negated = false;                   // it forbids something, or gives something up
};

SimilarityProfile build_similarity_profile(std::string_view text);

bool contains_whole_word(std::string_view text, const std::vector<std::string>& words);

}
