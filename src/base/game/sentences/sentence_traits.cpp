/*
 * Turns a sentence into a list of 32-bit numbers. traits_of lays the words out as one row of
 * tokens between "^" and "$", while the meanings go straight into a Traits. Once the row is
 * complete, its runs, spaced pairs and letter pieces are hashed into the same list, which is then
 * moved out.
 */
#include "base/game/sentences/sentence_traits.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::sentences {

namespace {

// Whose champion it is; empty for what names none
std::string_view owner_of(const Word& word) {
    if (!word.as("champion")) return {};
    for (std::string_view group : {"self", "mate", "stranger"})
        if (word.as(group)) return group;
    return "enemy";
}

// Chinese characters one by one, English words whole and in lower case, "lee's" as "lees"; of all marks only commas
// count.
void add_tokens(std::vector<std::string>& tokens, std::string_view text) {
    // False at the start of each text, so letters never get glued to the token of the word before,
    // such as "<mate>".
    bool goes_on = false;
    for (const char32_t c : characters(text)) {
        const bool is_latin = is_ascii_letter(c) || is_ascii_digit(c);
        if (is_latin && goes_on)
            tokens.back() += ascii_lower(from_characters({&c, 1}));
        else if (is_latin || c >= 0x3400)
            tokens.push_back(c == U'，' ? "," : ascii_lower(from_characters({&c, 1})));
        else if (c == U',')
            tokens.emplace_back(",");
        goes_on = is_latin || (goes_on && (c == U'\'' || c == U'’'));
    }
}

class Traits {
public:
    void add(std::string_view kind, std::string_view text) {
        // Hashing the kind along with the text keeps a "~" piece apart from a run that reads
        // alike; repeats stay in.
        all_.push_back(static_cast<std::uint32_t>(siphash_1_3(fmt::format("{}{}", kind, text))));
    }

    void add_neighbours(std::span<const std::string> tokens) {
        constexpr std::size_t most = 4;
        // "^", "go", "$" give six runs, from "^" to "^ go $", and one pair that skips "go".
        for (std::size_t at = 0; at < tokens.size(); ++at) {
            std::string joined;
            for (std::size_t count = 1; count <= most && at + count <= tokens.size(); ++count) {
                joined += tokens[at + count - 1] + ' ';
                add("", joined);
            }
            for (std::size_t skip = 2; skip <= 4 && at + skip < tokens.size(); ++skip)
                add("_", tokens[at] + ' ' + tokens[at + skip]);
        }
    }

    // So that "missin" is much like "missing"
    void add_pieces(std::string_view word) {
        constexpr std::size_t length = 4;
        for (std::size_t at = 0; word.size() > length && at + length <= word.size(); ++at)
            add("~", word.substr(at, length));
    }

    std::vector<std::uint32_t> take() { return std::move(all_); }

private:
    std::vector<std::uint32_t> all_;
};

}

std::vector<std::uint32_t> traits_of(std::span<const Word> sentence, const Word* asked) {
    Traits traits;
    std::vector<std::string> tokens{"^"};
    for (const Word& word : sentence) {
        // Compared by address: asked must point into this sentence, as a copy of the word would
        // not match.
        const std::string_view owner = &word == asked ? "asked" : owner_of(word);
        if (!owner.empty())
            tokens.push_back(fmt::format("<{}>", owner));
        else
            add_tokens(tokens, word.text);
        // A champion's meanings stay out, so that only his owner token speaks for him.
        for (const Meaning& meaning : word.meanings)
            if (meaning.group != "small_word" && !word.as("champion"))
                traits.add("#", fmt::format("{}:{}", meaning.group, meaning.value));
    }
    tokens.emplace_back("$");
    traits.add_neighbours(tokens);
    // Only ASCII, as pieces are cut by bytes and would split a Chinese character.
    for (const std::string& token : tokens)
        if (is_ascii(token) && token.front() != '<') traits.add_pieces(token);
    return traits.take();
}

}
