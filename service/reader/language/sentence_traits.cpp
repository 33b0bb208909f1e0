/*
 * Turns a sentence of read words into 32-bit numbers, each the hash of one small fact about it, so
 * that something can be learned from them. tokens_of cuts the words into tokens, and the functions
 * after it feed tokens and meanings to a Traits collector, whose list they hand out at the end.
 * The hashed strings carry a prefix or a place, so one text in two roles gives two numbers, and
 * whatever was learned is tied to these exact strings. Tokens point into the words and their text,
 * which must outlive them.
 */
#include "service/reader/language/sentence_traits.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::reader {

namespace {

// Whose champion it is; empty for what names none
std::string_view owner_of(const Word& word) {
    if (!word.as("champion")) return {};
    for (std::string_view group : {"self", "mate", "stranger"})
        if (word.as(group)) return group;
    // A champion marked with none of the groups above counts as an enemy.
    return "enemy";
}

// English words in lower case, "lee's" as "lees"; of all marks only commas count.
void add_tokens(std::vector<Token>& tokens, const Word& word) {
    bool goes_on = false;
    for (std::string_view rest = word.text; !rest.empty();) {
        const std::string_view one = first_characters(rest, 1);
        rest.remove_prefix(one.size());
        const char32_t c = characters(one).front();
        const bool is_latin = is_ascii_letter(c) || is_ascii_digit(c);
        if (is_latin && goes_on) {
            tokens.back().key += ascii_lower(one);
            tokens.back().text = {tokens.back().text.data(), one.end()};
        } else if (is_latin || (c >= 0x3400 && c != U'，')) {
            tokens.push_back({ascii_lower(one), one, &word});
        } else if (c == U',' || c == U'，') {
            tokens.push_back({",", one, &word});
        }
        // An apostrophe adds nothing to the key but lets the word go on: after "lee" it keeps
        // goes_on true, so "s" is appended and "lee's" gives "lees". A space or a hyphen ends the
        // token, so "anti-heal" gives two.
        goes_on = is_latin || (goes_on && (c == U'\'' || c == U'’'));
    }
}

class Traits {
public:
    // Only the low 32 bits are kept, so two different strings may, rarely, share a number.
    // Repeated traits stay repeated.
    void add(std::string_view kind, std::string_view text) {
        all_.push_back(static_cast<std::uint32_t>(siphash_1_3(fmt::format("{}{}", kind, text))));
    }

    // Every run of one to four keys becomes a trait, each key followed by a space: from "^", "we",
    // "lose" the first place gives "^ ", "^ we " and "^ we lose ".
    void add_neighbours(std::span<const std::string> keys) {
        constexpr std::size_t most = 4;
        for (std::size_t at = 0; at < keys.size(); ++at) {
            std::string joined;
            for (std::size_t count = 1; count <= most && at + count <= keys.size(); ++count) {
                joined += keys[at + count - 1] + ' ';
                add("", joined);
            }
            // Pairs with one to three keys between them, whatever those are; direct neighbours are
            // covered by the runs above.
            for (std::size_t skip = 2; skip <= most && at + skip < keys.size(); ++skip)
                add("_", keys[at] + ' ' + keys[at + skip]);
        }
    }

    // So that "missin" is much like "missing"
    void add_pieces(std::string_view word) {
        // "missing" gives "miss", "issi", "ssin" and "sing", of which "missin" shares the first
        // three. A word of four letters gives none, as its one piece would be the word itself.
        constexpr std::size_t length = 4;
        for (std::size_t at = 0; word.size() > length && at + length <= word.size(); ++at)
            add("~", word.substr(at, length));
    }

    // "They | lose | baron" is like "we | lose | drake": what the words are about, side by side
    void add_kinds(std::span<const Word> sentence) {
        const Word* last = nullptr;
        for (const Word& word : sentence) {
            // Skipped words don't become `last`, so the words on both sides of a filler still
            // count as neighbours.
            if (word.meanings.empty() || means_any(word, {"fill", "small_word", "particle"})) continue;
            if (last)
                for (const Meaning& before : last->meanings)
                    for (const Meaning& meaning : word.meanings)
                        add("+", fmt::format("{} {}", before.group, meaning.group));
            last = &word;
        }
    }

    std::vector<std::uint32_t> take() { return std::move(all_); }

private:
    std::vector<std::uint32_t> all_;
};

}

// `asked` is compared by address, so it must point into `sentence`; a copy of the word would not
// be found. It goes before the owner, so the word asked about becomes "<asked>" even if it names a
// champion.
std::vector<Token> tokens_of(std::span<const Word> sentence, const Word* asked) {
    std::vector<Token> tokens;
    for (const Word& word : sentence) {
        const std::string_view owner = &word == asked ? "asked" : owner_of(word);
        if (owner.empty())
            add_tokens(tokens, word);
        else
            tokens.push_back({fmt::format("<{}>", owner), word.text, &word});
    }
    return tokens;
}

std::vector<std::uint32_t> traits_of(std::span<const Word> sentence, const Word* asked) {
    Traits traits;
    traits.add_kinds(sentence);
    for (const Word& word : sentence)
        for (const Meaning& meaning : word.meanings)
            if (meaning.group != "small_word" && !word.as("champion"))
                traits.add("#", fmt::format("{}:{}", meaning.group, meaning.value));
    // These ends make a word that opens or closes the sentence differ from the same word in the
    // middle.
    std::vector<std::string> keys{"^"};
    for (Token& token : tokens_of(sentence, asked)) keys.push_back(std::move(token.key));
    keys.emplace_back("$");
    traits.add_neighbours(keys);
    for (const std::string& key : keys)
        if (is_ascii(key) && key.front() != '<') traits.add_pieces(key);
    return traits.take();
}

std::vector<std::uint32_t> strange_words(std::span<const Word> sentence) {
    constexpr std::size_t shortest = 3;
    Traits traits;
    // The space makes this the same string that add_neighbours hashes for a single key, so the
    // number equals the word's own trait in traits_of.
    for (const Token& token : tokens_of(sentence))
        if (token.word->meanings.empty() && is_ascii(token.key) && token.key.size() >= shortest)
            traits.add("", token.key + ' ');
    return traits.take();
}
std::uint32_t never_seen() {
    Traits traits;
    traits.add("?", "");
    return traits.take().front();
}

std::vector<std::uint32_t> traits_at(std::span<const Token> tokens, std::size_t place) {
    constexpr int far = 4, near = 2;
    const auto here = static_cast<int>(place), count = static_cast<int>(tokens.size());
    // Places outside the sentence read as "^" before it and "$" after it, so `by` can run past
    // both ends.
    const auto key = [&](int at) -> std::string_view {
        return at < 0 ? "^" : at < count ? std::string_view(tokens[static_cast<std::size_t>(at)].key) : "$";
    };
    Traits traits;
    for (int by = -far; by <= far; ++by) {
        traits.add("", fmt::format("{} {}", by, key(here + by)));
        if (by < near + 1) traits.add("", fmt::format("{} {} {}", by, key(here + by), key(here + by + 1)));
        if (by < near)
            traits.add("", fmt::format("{} {} {} {}", by, key(here + by), key(here + by + 1), key(here + by + 2)));
        const int at = here + by;
        if (std::abs(by) <= near && at >= 0 && at < count)
            for (const Meaning& meaning : tokens[static_cast<std::size_t>(at)].word->meanings)
                traits.add("#", fmt::format("{} {}", by, meaning.group));
    }
    for (int at = 0; at < count; ++at) {
        if (at == here) continue;
        const char* side = at < here ? "<" : ">";
        traits.add(side, key(at));
        // A pair that would include the place itself is left out, since the loop above already
        // covers it with its distance.
        if (at + 1 != here && at + 1 < count) traits.add(side, fmt::format("{} {}", key(at), key(at + 1)));
    }
    return traits.take();
}

}
