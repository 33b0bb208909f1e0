#pragma once
#include <cstdint>
#include <span>
#include <vector>
#include "service/reader/language/words.hpp"

// What can be learned from about a sentence, each trait as a number
namespace tarnivel::reader {

// A piece of a sentence that counts by itself: a Chinese character, an English word, a comma, or the name of a
// champion, who counts by whose he is alone, so that what was learned of one holds for all.
struct Token {
    std::string key;
    std::string_view text;
    const Word* word = nullptr;
};
// Where something is asked of one word, as whether this is the enemy that is meant, it differs from the others.
std::vector<Token> tokens_of(std::span<const Word> sentence, const Word* asked = nullptr);

// Of all of it: its tokens, which of them stand side by side, what its words mean, and what two in a row are about
std::vector<std::uint32_t> traits_of(std::span<const Word> sentence, const Word* asked = nullptr);

// Of each word that means nothing here, its own trait, and the one that stands for all that were hardly ever seen: "how
// do I deal with the barrels" is about something that nobody can answer, whatever the rest is like.
std::vector<std::uint32_t> strange_words(std::span<const Word> sentence);
std::uint32_t never_seen();

// Of one place in it: what stands there, near it, and anywhere before and after it
std::vector<std::uint32_t> traits_at(std::span<const Token> tokens, std::size_t place);

}
