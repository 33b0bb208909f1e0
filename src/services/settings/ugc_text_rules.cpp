/*
 * Decides whether text typed by a user may be shown to others, and brings text into the form in
 * which the rules compare it. Emptiness, length and forbidden characters are judged on the text as
 * typed; contact details and blocked terms are judged on its normalized form. Blocked terms go
 * through the same normalization as the text, so a change to it moves both sides of that
 * comparison at once. No state is kept between calls.
 */
#include "services/settings/ugc_text_rules.hpp"
#include <unicode/uchar.h>
#include <algorithm>
#include <iterator>
#include "base/core/text.hpp"

namespace tarnivel::settings {

namespace {

struct Range {
    char32_t first, last;
};

// Control, format and private-use characters.
constexpr Range forbidden[] = {{0x0000, 0x001F},   {0x007F, 0x009F},    {0x00AD, 0x00AD},   {0x0600, 0x0605},
                               {0x061C, 0x061C},   {0x06DD, 0x06DD},    {0x070F, 0x070F},   {0x0890, 0x0891},
                               {0x08E2, 0x08E2},   {0x180E, 0x180E},    {0x200B, 0x200F},   {0x202A, 0x202E},
                               {0x2060, 0x2064},   {0x2066, 0x206F},    {0xE000, 0xF8FF},   {0xFEFF, 0xFEFF},
                               {0xFFF9, 0xFFFB},   {0x110BD, 0x110BD},  {0x110CD, 0x110CD}, {0x13430, 0x1343F},
                               {0x1BCA0, 0x1BCA3}, {0x1D173, 0x1D17A},  {0xE0001, 0xE0001}, {0xE0020, 0xE007F},
                               {0xF0000, 0xFFFFD}, {0x100000, 0x10FFFD}};

// Decimal digits that are younger than the Unicode library.
constexpr Range new_digits[] = {{0x10D40, 0x10D49}, {0x116D0, 0x116E3}, {0x11BF0, 0x11BF9}, {0x16130, 0x16139},
                                {0x16D70, 0x16D79}, {0x1CCF0, 0x1CCF9}, {0x1E5F1, 0x1E5FA}};

// A run has to exceed this to fail: 1234 passes, 12345 does not.
constexpr int longest_digit_run = 4;

template <std::size_t N>
bool lies_in(const Range (&ranges)[N], char32_t c) {
    // Both ends belong to the range, so a single character is written with equal ends.
    return std::ranges::any_of(ranges, [c](Range range) { return c >= range.first && c <= range.last; });
}

bool is_digit(char32_t c) { return u_isdigit(static_cast<UChar32>(c)) || lies_in(new_digits, c); }
bool is_letter(char32_t c) { return u_isUAlphabetic(static_cast<UChar32>(c)); }
bool is_letter_or_number(char32_t c) {
    return is_letter(c) || (U_GET_GC_MASK(static_cast<UChar32>(c)) & U_GC_N_MASK) != 0 || lies_in(new_digits, c);
}

// The lambda carries the run from one character to the next, and a non-digit sets it back to 0:
// "1234 5678" holds two runs of four and passes.
bool has_digit_run(const std::vector<char32_t>& text) {
    int run = 0;
    return std::ranges::any_of(text, [&](char32_t c) { return (run = is_digit(c) ? run + 1 : 0) > longest_digit_run; });
}

// "name.com"
bool has_domain(const std::vector<char32_t>& text) {
    // These bounds guarantee one character before the dot and two after it. "a.co" is caught at
    // index 1, while "1.25" passes because a digit follows the dot.
    for (std::size_t dot = 1; dot + 2 < text.size(); ++dot)
        if (text[dot] == '.' && (is_letter_or_number(text[dot - 1]) || text[dot - 1] == '-') &&
            is_letter(text[dot + 1]) && is_letter(text[dot + 2]))
            return true;
    return false;
}

// "name://", where the name has a letter.
bool has_scheme(std::string_view text) {
    for (std::size_t end = text.find("://"); end != text.npos; end = text.find("://", end + 1))
        for (std::size_t i = end; i > 0; --i) {
            const char c = text[i - 1];
            if (is_ascii_letter(static_cast<unsigned char>(c))) return true;
            if (!is_ascii_digit(c) && c != '+' && c != '-' && c != '.') break;
        }
    return false;
}

}

std::string normalize_user_text(std::string_view text) {
    std::u32string plain;
    // Full-width forms lie 0xFEE0 above their ASCII twins: U+FF21 becomes 0x41, "A". This has to
    // precede the ASCII letter tests below, which would not recognize the wide forms.
    for (const char32_t c : characters(text)) plain += c >= 0xFF01 && c <= 0xFF5E ? c - 0xFEE0 : c;

    std::vector<char32_t> lower = characters(to_lower(from_characters(plain)));
    // An ideographic full stop turns into a dot just where two ASCII letters follow, so ordinary
    // Chinese sentences keep theirs.
    for (std::size_t i = 0; i + 2 < lower.size(); ++i)
        if ((lower[i] == 0x3002 || lower[i] == 0xFF61) && is_ascii_letter(lower[i + 1]) &&
            is_ascii_letter(lower[i + 2]))
            lower[i] = '.';
    return from_characters({lower.data(), lower.size()});
}

Result<> check_user_text(std::string_view text, std::size_t max_characters,
                         const std::vector<std::string>& blocked_terms) {
    if (trim(text).empty()) return fail("invalid_text");
    const std::vector<char32_t> typed = characters(text);
    // The limit counts characters, not bytes of the encoded text.
    if (typed.size() > max_characters) return fail("text_too_long");
    // Runs ahead of the content rules, so a zero-width character that would split a term or a
    // digit run already ends the check here.
    if (std::ranges::any_of(typed, [](char32_t c) { return lies_in(forbidden, c); }))
        return fail("forbidden_characters");

    const std::string normal = normalize_user_text(text);
    const std::vector<char32_t> normal_characters = characters(normal);
    if (has_digit_run(normal_characters) || has_domain(normal_characters) || has_scheme(normal) ||
        normal.find("www.") != normal.npos)
        return fail("contact_information");
    // An empty term would be found at the start of any text, so it is skipped.
    for (const std::string& term : blocked_terms)
        if (!term.empty() && normal.find(normalize_user_text(term)) != normal.npos) return fail("blocked_term");
    return {};
}

}
