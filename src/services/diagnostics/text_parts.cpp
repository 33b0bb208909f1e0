/*
 * Finds words and phrases in a text and puts replacements in their place. Searching yields byte
 * spans, and replaced() builds the new text from them in one pass, so spans hold only for the text
 * they were found in.
 */
#include "services/diagnostics/text_parts.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::diagnostics {

namespace {

// The phrase must not be empty, because the search moves on by its length.
Spans occurrences(std::string_view text, std::string_view phrase, bool whole_words) {
    Spans found;
    for (std::size_t at = text.find(phrase); at != text.npos; at = text.find(phrase, at + phrase.size())) {
        const std::size_t end = at + phrase.size();
        // With whole_words "ann b" is not found in "joann b", since a word byte stands before it.
        const bool is_part = (at > 0 && is_word_byte(text[at - 1])) || (end < text.size() && is_word_byte(text[end]));
        if (!whole_words || !is_part) found.push_back({at, end});
    }
    return found;
}

}

std::string_view part_of(std::string_view text, Span span) { return text.substr(span.begin, span.end - span.begin); }

std::string replaced(std::string_view text, Spans spans, std::string_view replacement) {
    std::ranges::sort(spans, {}, &Span::begin);
    std::string result;
    std::size_t done = 0;
    for (const auto& [begin, end] : spans) {
        // Spans 2 to 6 and 4 to 9 give one replacement for 2 to 9. Spans that merely touch, such
        // as 2 to 4 and 4 to 6, give two.
        if (begin >= done) result.append(text.substr(done, begin - done)).append(replacement);
        done = std::max(done, end);
    }
    return result.append(text.substr(done));
}

bool is_word_byte(char c) { return is_ascii_letter(c) || is_ascii_digit(c) || c == '-' || c == '_'; }

std::optional<Span> next_word(std::string_view text, std::size_t from) {
    const auto begin = std::find_if(text.begin() + std::ptrdiff_t(from), text.end(), is_word_byte);
    if (begin == text.end()) return {};
    const auto end = std::find_if_not(begin, text.end(), is_word_byte);
    return Span{std::size_t(begin - text.begin()), std::size_t(end - text.begin())};
}

CaselessText::CaselessText(std::string text) : text_(std::move(text)), plain_(ascii_lower(text_)) {}

void CaselessText::replace(std::string_view phrase, std::string_view replacement, bool whole_words) {
    Spans found = occurrences(plain_, phrase, whole_words);
    if (found.empty()) return;
    // Places found in the lower-case copy are used in the original, which works because both have
    // the same length. The copy is then made anew for the next phrase.
    text_ = replaced(text_, std::move(found), replacement);
    plain_ = ascii_lower(text_);
}

}
