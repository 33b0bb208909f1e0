/*
 * Chooses between two readings of the same speech by what they say, not by how well they read.
 * transcript_features turns each text into bits, and prefer_first_transcript compares the bits in
 * a fixed order, where the first difference that matters decides. Words that sound alike and the
 * expected names are looked at after that. English is matched by whole words and Chinese by
 * substrings, since Chinese puts no spaces between words.
 */
#include "services/voice/transcript_choice.hpp"
#include <unicode/uchar.h>
#include <algorithm>
#include <array>
#include <string>
#include <vector>
#include "base/core/text.hpp"

namespace tarnivel::voice {

namespace {

// Recognisers write apostrophes in several ways.
std::string normalized(std::string_view text) {
    // Makes "Don’t" and "don't" the same, which the word lists below rely on, as they are in lower
    // case with a straight apostrophe.
    std::string lower = to_lower(text);
    for (std::string_view apostrophe : {"\u2019", "\u2018", "\u02BC"}) lower = replace_all(lower, apostrophe, "'");
    return lower;
}

// Bytes of Chinese characters aren't ASCII letters, so they part words as spaces do: "我方flash没"
// holds the one word "flash".
bool is_ascii_word(char c) { return is_ascii_letter(static_cast<unsigned char>(c)) || c == '\''; }

// The runs are views into the text, which must outlive them. Text that ends without another match
// adds no empty run.
template <class Test>
std::vector<std::string_view> runs_of(std::string_view text, Test belongs) {
    std::vector<std::string_view> runs;
    for (const char* at = text.begin(); at != text.end();) {
        const char* const start = std::find_if(at, text.end(), belongs);
        at = std::find_if_not(start, text.end(), belongs);
        if (start != at) runs.emplace_back(start, at);
    }
    return runs;
}

bool has_any(const std::vector<std::string_view>& tokens, Words words) {
    return std::ranges::any_of(tokens, [&](std::string_view token) { return one_of(token, words); });
}

bool contains_any(std::string_view text, Words parts) {
    return std::ranges::any_of(parts, [&](std::string_view part) { return text.contains(part); });
}

// «He doesn't have Flash» says no more than «he has no Flash».
bool denies_plainly(std::string text) {
    // These phrases go before the words are looked at, or their "not" and "doesn't" would count.
    // "he doesn't have flash" is left without a denial, while "he doesn't flash" keeps one. The
    // space put in keeps the neighbours apart.
    for (std::string_view phrase :
         {"does not have", "doesn't have", "has not got", "hasn't got", "not available", "isn't available"})
        text = replace_all(std::move(text), phrase, " ");
    return has_any(runs_of(text, is_ascii_word),
                   {"not", "never", "cannot", "can't", "don't", "doesn't", "didn't", "hasn't", "haven't", "isn't",
                    "wasn't", "won't", "wouldn't", "shouldn't"});
}

bool is_word_character(char32_t c) { return c == U'\'' || is_letter_or_digit(c); }

// What a recogniser writes for a word that sounds like it
struct SoundAlike {
    std::string_view possessive;
    // A place that isn't filled is an empty view, which contains_whole_word finds in no text.
    std::array<std::string_view, 2> others;
};

}

bool looks_english(std::string_view text) {
    std::size_t english = 0, other = 0;
    for (const char32_t c : characters(text)) {
        english += is_ascii_letter(c);
        other += c > 0x7F && u_isalpha(static_cast<UChar32>(c));
    }
    // Digits, spaces and punctuation count for neither side. "Ignite没了" has 6 letters against 2
    // and passes, as 6 is 3 times 2; "Flash没了" has 5 and doesn't. Fewer than 3 letters are too
    // little to tell.
    return english >= 3 && english >= 3 * other;
}

std::uint8_t transcript_features(std::string_view text) {
    using namespace transcript_feature;
    const std::string normal = normalized(text);
    const auto tokens = runs_of(normal, is_ascii_word);
    const auto bit = [](std::uint8_t feature, bool is_set) { return is_set ? feature : 0; };
    // Looks at the first word alone, so "is flash up" is a question without its mark, while "flash
    // is up" isn't.
    const bool begins_as_question =
        !tokens.empty() && one_of(tokens.front(), {"do", "does", "did", "is", "are", "has", "have", "can", "what",
                                                   "when", "where", "why", "how"});
    return static_cast<std::uint8_t>(
        bit(own_team, has_any(tokens, {"my", "mine", "our", "ours", "ally", "allied", "teammate"}) ||
                          contains_any(normal, {"我方", "我家", "我们", "咱们", "己方", "自家"})) |
        bit(question, begins_as_question || contains_any(normal, {"?", "？", "吗", "么", "是否", "是不是", "有没有"})) |
        bit(hedge, has_any(tokens, {"if", "whether", "maybe", "perhaps", "probably", "possibly", "might", "could",
                                    "would", "should", "unsure", "guess", "think"}) ||
                       contains_any(normal, {"可能", "也许", "如果", "不确定", "好像"})) |
        bit(ready, has_any(tokens, {"ready", "available", "still", "up", "unused", "unspent", "no"})) |
        bit(negation, has_any(tokens, {"no", "not", "never", "without", "cannot", "can't", "don't", "doesn't", "didn't",
                                       "hasn't", "haven't", "isn't", "wasn't", "won't", "wouldn't", "shouldn't",
                                       "unavailable", "unused", "unspent"}) ||
                          contains_any(normal, {"没", "不", "无", "未"})) |
        bit(plain_negation, denies_plainly(normal)));
}

bool contains_whole_word(std::string_view text, std::string_view word) {
    // Works on whole characters rather than bytes, so that the neighbours of a match can be tested
    // as letters.
    const auto all = characters(normalized(text)), wanted = characters(to_lower(word));
    if (wanted.empty()) return false;
    // Goes on one character after a match that is part of a longer word: in "flashing flash" the
    // first match is followed by a letter, and the second one counts.
    for (auto at = all.begin();; ++at) {
        at = std::search(at, all.end(), wanted.begin(), wanted.end());
        if (at == all.end()) return false;
        const auto end = at + static_cast<std::ptrdiff_t>(wanted.size());
        if ((at == all.begin() || !is_word_character(at[-1])) && (end == all.end() || !is_word_character(*end)))
            return true;
    }
}

bool matches_hot_word(std::string_view text, std::string_view entry) {
    constexpr std::size_t too_short = 3;
    const auto is_letter = [](char c) { return is_ascii_letter(static_cast<unsigned char>(c)); };
    if (contains_whole_word(text, entry)) return true;
    // Names of up to 3 letters have to match in full, since one letter less would fit too many
    // words. Names with spaces, digits or Chinese characters have to as well.
    if (entry.size() <= too_short || !std::ranges::all_of(entry, is_letter)) return false;
    const auto words = runs_of(text, is_letter);
    // Leaves out one inner letter at a time and keeps the first and last: "flash" also matches
    // "fash", "flsh" and "flah".
    for (std::size_t inner = 1; inner + 1 < entry.size(); ++inner) {
        const std::string shorter = std::string(entry).erase(inner, 1);
        if (std::ranges::any_of(words, [&](std::string_view word) { return ascii_equal(word, shorter); })) return true;
    }
    return false;
}

bool prefer_first_transcript(std::string_view first, std::string_view second, std::string_view hot_words) {
    using namespace transcript_feature;
    static const SoundAlike sound_alikes[] = {
        {"their", {"there", "they're"}}, {"your", {"you're"}}, {"its", {"it's"}}, {"whose", {"who's"}}};

    // A second model that heard nothing can't replace the first text.
    if (trim(second).empty()) return true;
    const std::uint8_t in_first = transcript_features(first), in_second = transcript_features(second);
    const auto differ = [&](std::uint8_t feature) { return ((in_first ^ in_second) & feature) != 0; };
    // The text that has the feature wins, and the order settles conflicts: if the first is a
    // question and the second a doubt, the question is kept.
    for (const std::uint8_t kept : {question, hedge, plain_negation})
        if (differ(kept)) return (in_first & kept) != 0;
    if (differ(negation)) return (in_second & negation) != 0;
    if (in_first & ~in_second & (own_team | ready)) return true;
    if (in_second & ~in_first & (own_team | ready)) return false;

    for (const auto& [possessive, others] : sound_alikes)
        if (contains_whole_word(first, possessive) && !contains_whole_word(second, possessive) &&
            std::ranges::any_of(others, [&](std::string_view other) { return contains_whole_word(second, other); }))
            return true;
    // The first text needs a name that the second one lacks. Without such a name the second text
    // is taken, which is also the answer when both say the same.
    return std::ranges::any_of(split(hot_words, ','), [&](std::string_view word) {
        const std::string_view entry = trim(word);
        return !entry.empty() && matches_hot_word(first, entry) && !matches_hot_word(second, entry);
    });
}

}
