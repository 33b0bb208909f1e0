/*
 * Searches, shortens and normalises text written by hand, with ASCII handled by byte and other
 * characters by code point.
 */
#include "base/core/words.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

constexpr char32_t ascii_end = 0x80;

}

bool is_ascii(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < ascii_end; });
}

std::size_t find_word(std::string_view text, std::string_view word, std::size_t from) {
    const auto is_letter_at = [&](std::size_t at) {
        return at < text.size() && is_ascii_letter(static_cast<unsigned char>(text[at]));
    };
    // In "concat cat" the match for "cat" at 3 is dropped because a letter precedes it, and the
    // one at 7 is returned. Digits don't count as letters, so "cat2" matches too.
    for (std::size_t at = text.find(word, from); at != text.npos; at = text.find(word, at + 1))
        if (!(at > 0 && is_letter_at(at - 1)) && !is_letter_at(at + word.size())) return at;
    return text.npos;
}

std::string clip_text(std::string_view text, std::size_t characters) {
    std::string words;
    // Joining comes before cutting, so runs of white space don't use up the character limit.
    for (const std::string_view word : split_white_space(text)) words.append(words.empty() ? "" : " ").append(word);
    return std::string(first_characters(words, characters));
}

std::string letters_and_digits(std::string_view text) {
    std::string kept;
    for (const char32_t c : characters(to_lower(text))) {
        if (c == U'&' || c == U'＆')
            kept += "and";
        else if (c < ascii_end ? is_ascii_letter(c) || is_ascii_digit(c) : is_letter_or_digit(c))
            append_character(kept, c);
    }
    return kept;
}

}
