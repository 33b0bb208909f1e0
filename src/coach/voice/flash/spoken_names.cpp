/*
 * Compares what was said with champions' names, either exactly or with one wrong letter allowed.
 * Names are first brought to one form by champion_name_key; the two prefix functions then read a
 * line from its start, gather a key as they go and return the byte at which the name ends, so that
 * a caller can go on with the rest. Nothing is kept between calls.
 */
#include "coach/voice/flash/spoken_names.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::coach {

namespace {

// Words that are one slip away from a champion's name, and words that no name begins with
const Words never_misheard{
    "wait",    "more",    "less",      "most",   "much",  "many",     "only",      "also",     "both",   "each",
    "every",   "either",  "neither",   "else",   "well",  "tell",     "name",      "done",     "seen",   "real",
    "fell",    "sell",    "cant",      "cannot", "wont",  "soon",     "then",      "none",     "some",   "any",
    "all",     "them",    "they",      "this",   "that",  "when",     "what",      "where",    "which",  "other",
    "another", "someone", "something", "maybe",  "might", "probably", "think",     "guess",    "know",   "said",
    "says",    "saying",  "later",     "before", "after", "today",    "yesterday", "tomorrow", "will",   "ready",
    "still",   "just",    "now",       "down",   "gone",  "used",     "flash",     "flashed",  "burned", "without",
    "please",  "record",  "timer",     "are",    "she",   "her",      "his",       "him",      "you",    "has",
    "had",     "can",     "may",       "did",    "not",   "who",      "why",       "how",      "and",    "but",
    "for",     "the",     "one",       "two",    "our",   "its",      "out",       "off",      "yes",    "too",
    "use",     "got",     "get",       "say",    "ask",   "see"};

constexpr std::size_t shortest_ascii_plural = 3;

bool is_ascii_word(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return is_ascii_letter(static_cast<unsigned char>(c)); });
}
// Chinese characters are not part of a word in this sense, so "zed没闪" has a word end right after
// "zed".
bool is_in_word(char32_t c) { return is_ascii_letter(c) || is_ascii_digit(c); }

// The characters of a text with the places where they end
class Reading {
public:
    // Each character is written out again to learn its length in bytes: in "a没" the ends are 1 and
    // 4. For well-formed text these are places in the original, fit for substr.
    explicit Reading(std::string_view text) : all_(characters(text)) {
        std::string read;
        for (const char32_t c : all_) {
            append_character(read, c);
            ends_.push_back(read.size());
        }
    }
    std::size_t size() const { return all_.size(); }
    char32_t operator[](std::size_t index) const { return all_[index]; }
    std::size_t end_of(std::size_t index) const { return ends_[index]; }
    bool word_ends_before(std::size_t index) const { return index >= size() || !is_in_word(all_[index]); }

private:
    std::vector<char32_t> all_;
    std::vector<std::size_t> ends_;
};

bool is_skipped_in_names(char32_t c) {
    constexpr std::u32string_view marks = U".'_-·・";
    return is_white_space(c) || marks.contains(c);
}

// Expects a name of at least four letters. A key of three letters passes only when one inner
// letter is missing: "ari" for "ahri", but not "hri". Longer keys are compared after their common
// beginning: "yasou" and "yasuo" leave "ou" and "uo", which is a swap. One replaced, added or
// missing letter passes too. An exact match is no slip and gives false.
bool is_one_slip_away(std::string_view key, std::string_view name) {
    if (key.size() == 3)
        return name.size() == 4 && key[0] == name[0] && key[2] == name[3] && (key[1] == name[1] || key[1] == name[2]);
    if (key == name) return false;
    const auto same = static_cast<std::size_t>(std::ranges::mismatch(key, name).in1 - key.begin());
    const std::string_view heard = key.substr(same), meant = name.substr(same);
    if (key.size() == name.size())
        return heard.substr(1) == meant.substr(1) ||
               (heard.size() > 1 && heard[0] == meant[1] && heard[1] == meant[0] && heard.substr(2) == meant.substr(2));
    if (key.size() == name.size() + 1) return heard.substr(1) == meant;
    return key.size() + 1 == name.size() && heard == meant.substr(1);
}

}

// The possessive goes only before a space, so the "'s" in "Kai'Sa" stays part of the name.
std::string champion_name_key(std::string_view name) {
    return letters_and_digits(replace_all(to_lower(name), "'s ", " "));
}

bool names_match(std::string_view word_key, std::string_view name_key) {
    if (word_key == name_key) return true;
    // Keys of two letters get no plural: "vis" is not taken for "vi".
    return name_key.size() >= shortest_ascii_plural && is_ascii(name_key) && word_key.size() == name_key.size() + 1 &&
           word_key.starts_with(name_key) && word_key.ends_with('s');
}

std::optional<std::size_t> match_name_prefix(std::string_view text, std::string_view name_key) {
    if (name_key.empty()) return {};
    const Reading read(text);
    std::string key;
    for (std::size_t at = 0; at < read.size(); ++at) {
        const char32_t c = read[at];
        if (c == '&')
            key += "and";
        else if (c < 0x80 ? is_in_word(c) : is_letter_or_digit(c))
            append_character(key, c);
        else if (!is_skipped_in_names(c))
            return {};
        // The key must stay a beginning of name_key, which also ends the search as soon as it
        // grows too long. Letters are not made small here, so the text has to come in small
        // letters already.
        if (!name_key.starts_with(key)) return {};
        if (key != name_key) continue;
        if (!is_ascii(name_key) || read.word_ends_before(at + 1)) return read.end_of(at);
        // Reached only when a letter or digit follows, so read[at + 1] exists. "zeds" ends after
        // its "s", while "zedx" fails in the next round.
        if (name_key.size() >= shortest_ascii_plural && read[at + 1] == 's' && read.word_ends_before(at + 2))
            return read.end_of(at + 1);
    }
    return {};
}

bool fuzzy_name_match(std::string_view key, const NameKeys& names) {
    constexpr std::size_t shortest = 4;
    return std::ranges::any_of(names, [&](const std::string& name) {
        // Names under four letters are left out, since one changed letter makes "zed" an ordinary
        // word such as "red".
        return name.size() >= shortest && is_ascii_word(name) && is_one_slip_away(key, name);
    });
}

std::optional<MisheardName> fuzzy_champion_prefix(std::string_view text, const SpokenNames& names) {
    constexpr std::size_t shortest = 3, longest = 32;
    const auto words = split_white_space(text);
    // The first word is compared as a key, so "can't" is found as "cant".
    if (!words.empty() && one_of(champion_name_key(words.front()), never_misheard)) return {};

    const Reading read(text);
    std::optional<MisheardName> found;
    for (std::size_t at = 0; at < read.size(); ++at) {
        if (!read.word_ends_before(at + 1)) continue;
        const std::string key = champion_name_key(text.substr(0, read.end_of(at)));
        if (key.size() > longest) break;
        if (key.size() < shortest || !is_ascii_word(key)) continue;
        // Starts from what shorter beginnings have found: their roles stay set when a longer one
        // fits as well, and only the end moves on.
        MisheardName heard = found.value_or(MisheardName());
        bool is_heard = false;
        for (std::size_t role = 0; role < team_size; ++role)
            if (fuzzy_name_match(key, names.enemies.at(role))) {
                heard.enemies.set(role);
                is_heard = true;
            }
        if (fuzzy_name_match(key, names.allies)) heard.may_be_ally = is_heard = true;
        if (!is_heard) continue;
        heard.end = read.end_of(at);
        found = heard;
    }
    return found;
}

}
