/*
 * Cuts a text into parts that end after a sentence mark, or before a token that would take them
 * past the limit. Blanks between parts are kept with one of their neighbours.
 */
#include "coach/speech/narration_words.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// Changing this shifts the part numbers in reports. A single token that is longer still becomes a
// part of its own, uncut.
constexpr std::size_t longest_part = 160;  // characters

bool is_in_word(char32_t c) { return is_ascii_letter(c) || is_ascii_digit(c); }
bool joins_words(char32_t c) { return std::u32string_view(U"%'-./:").contains(c); }
bool ends_part(char32_t c) { return std::u32string_view(U"!?;\n。！？；").contains(c); }

// A word or number with the marks in and behind it ("2.5%", "Kai'Sa"), or one character of any other kind: parts don't
// break inside it.
std::size_t token_length(std::u32string_view text) {
    if (!is_in_word(text[0])) return 1;
    const auto* end = std::ranges::find_if_not(text, [](char32_t c) { return is_in_word(c) || joins_words(c); });
    return static_cast<std::size_t>(end - text.begin());
}

}

std::vector<std::string> split_narration_words(std::string_view text) {
    const std::vector<char32_t> all = characters(text);
    std::u32string_view rest(all.data(), all.size());
    std::vector<std::u32string> parts;
    std::u32string part;
    const auto finish = [&] { parts.push_back(std::exchange(part, {})); };
    while (!rest.empty()) {
        const std::u32string_view token = rest.substr(0, token_length(rest));
        // With 150 characters gathered, a word of 12 would make 162, so it begins the next part.
        if (!part.empty() && part.size() + token.size() > longest_part) finish();
        part += token;
        const bool is_blank = std::ranges::all_of(part, is_white_space);
        if (!is_blank && ends_part(token.back())) finish();
        // Blanks after a finished part go back to it if they fit: "Go! Now" gives "Go! " and
        // "Now". Otherwise they lead the next part.
        if (is_blank && !parts.empty() && parts.back().size() + part.size() <= longest_part)
            parts.back() += std::exchange(part, {});
        rest.remove_prefix(token.size());
    }
    if (!std::ranges::all_of(part, is_white_space)) finish();

    std::vector<std::string> texts;
    for (const std::u32string& each : parts) texts.push_back(from_characters(each));
    return texts;
}

}
