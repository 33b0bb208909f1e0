#pragma once
#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/text.hpp"
#include "service/reader/language/lexicon.hpp"

namespace tarnivel::reader {

// A word of a sentence, or several that belong together, with all that it can mean; nothing for an unknown one.
struct Word {
    std::string_view text;
    std::vector<Meaning> meanings;
    std::vector<Meaning> plain = {};  // what it means to tables alone: nothing is learned from that

    const Meaning* as(std::string_view group) const;
    auto operator<=>(const Word&) const = default;
};

using Part = std::span<const Word>;
using Place = Part::iterator;

// The number that it means in a group to which it belongs
double value_in(const Word& word, std::string_view group);

bool means_any(const Word& word, Words groups);
bool reads(const Word& word, Words texts);  // one of these, in any case
bool says_any(Part words, Words groups);
// The first of them that means one of these, or reads like one
auto first_of(auto& words, Words groups) {
    return std::ranges::find_if(words, [&](const Word& word) { return means_any(word, groups); });
}
auto first_reading(auto& words, Words texts) {
    return std::ranges::find_if(words, [&](const Word& word) { return reads(word, texts); });
}

// "别让我死 大龙刷了集合": in Chinese a space is as good as a comma.
bool is_set_apart(const Word& word, const Word& next);

// "对面打野死了 | 大龙还在": who or what is spoken of next begins another clause, unless it is done to him:
// "杀了我们ad".
bool begins_anew(const Word& before, const Word& word);

// Makes one word of these, from the first to the last.
void join_words(std::vector<Word>& words, std::size_t first, std::size_t last, std::vector<Meaning> meanings);

bool has_any(std::string_view text, Words parts);
bool starts_with_any(std::string_view text, Words parts);

std::string_view between(const char* begin, const char* end);     // nothing where the one isn't before the other
bool take_start(std::string_view& text, std::string_view start);  // false, and nothing changes, where it isn't there

// Reads sentences in Chinese and English by the tables in service/resources: who and what there is, by names.json, and
// the words of one purpose. Names of champions come from the catalogue. Amounts are words of the groups "time" (in
// seconds), "percent", "level", "gold", "cs" and others of units.json, else "number".
class Vocabulary {
public:
    explicit Vocabulary(const Json& words);
    void add_items();  // by their names in the game

    std::vector<Word> read(std::string_view text) const;

private:
    Lexicon lexicon_;
};

}
