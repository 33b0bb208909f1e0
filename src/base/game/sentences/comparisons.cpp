#include "base/game/sentences/comparisons.hpp"
#include <algorithm>
#include <array>
#include <utility>

namespace tarnivel::sentences {

namespace {

enum class Party { none, own, enemy };

Party party_of(const Word& word) {
    if (word.as("self") || word.as("friend")) return Party::own;
    return word.as("foe") ? Party::enemy : Party::none;
}

using Place = std::vector<Word>::const_iterator;

// Whom somebody is compared with: he stands behind "than" and "比".
Place compared_with(const std::vector<Word>& words) {
    for (auto word = words.begin(); word != words.end() && word + 1 != words.end(); ++word) {
        const bool is_than = word->as("than") || word->text.ends_with("than");
        if (is_than && party_of(*(word + 1)) != Party::none) return word + 1;
    }
    return words.end();
}

// "对位比我高", "比我高": in both he is the one who is higher.
bool favours_enemy(const std::vector<Word>& words, Place comparison, Place other) {
    for (Place before = comparison; before != words.begin();)
        if (--before != other && party_of(*before) != Party::none) return party_of(*before) == Party::enemy;
    return other != words.end() && party_of(*other) == Party::own;
}

void turn_round(Meaning& meaning) {
    constexpr std::array<std::pair<std::string_view, std::string_view>, 4> opposites{
        {{"ahead", "behind"}, {"advantage", "fewer"}, {"outlevel", "outleveled"}, {"能打过", "打不过"}}};
    std::string& word = meaning.group == "strong" ? meaning.value : meaning.group;
    for (const auto& [one, other] : opposites)
        if (word == one || word == other) {
            word = word == one ? other : one;
            return;
        }
}

}

void compare_from_player(std::vector<Word>& words) {
    const Place other = compared_with(words);
    for (auto word = words.begin(); word != words.end(); ++word) {
        const bool compares_people = other != words.end() || (word + 1 != words.end() && word->as("over") &&
                                                              party_of(*(word + 1)) != Party::none);
        if (compares_people && word->as("more")) word->meanings.push_back({"ahead", ""});
        if (compares_people && word->as("less")) word->meanings.push_back({"behind", ""});
        if (favours_enemy(words, word, other)) std::ranges::for_each(word->meanings, turn_round);
    }
}

}
