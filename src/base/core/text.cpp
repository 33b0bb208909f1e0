#include "base/core/text.hpp"
#include <locale.h>
#include <simdjson.h>
#include <stdlib.h>
#include <unicode/ucasemap.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>
#include <algorithm>
#include <charconv>
#include <stdexcept>
#include "base/core/words.hpp"

namespace tarnivel {

namespace {

constexpr char32_t replacement = 0xFFFD;

bool is_ascii_space(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
char ascii_lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }
char ascii_upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }

std::string mapped(std::string_view text, char (*map)(char)) {
    std::string result(text);
    std::ranges::transform(result, result.begin(), map);
    return result;
}

// The character that begins at `at`, which is moved behind it. Bytes that aren't UTF-8 give a replacement.
char32_t next_character(std::string_view text, std::size_t& at) {
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
    std::int32_t index = static_cast<std::int32_t>(at);
    UChar32 character = 0;
    U8_NEXT(bytes, index, static_cast<std::int32_t>(text.size()), character);
    at = static_cast<std::size_t>(index);
    return character < 0 ? replacement : static_cast<char32_t>(character);
}

char32_t last_character(std::string_view text, std::size_t& begin) {
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
    std::int32_t index = static_cast<std::int32_t>(text.size());
    UChar32 character = 0;
    U8_PREV(bytes, 0, index, character);
    begin = static_cast<std::size_t>(index);
    return character < 0 ? replacement : static_cast<char32_t>(character);
}

using Fold = std::int32_t (*)(const UCaseMap*, char*, std::int32_t, const char*, std::int32_t, UErrorCode*);
std::string fold_case(std::string_view text, Fold fold) {
    UErrorCode status = U_ZERO_ERROR;
    static UCaseMap* const no_locale = ucasemap_open("", 0, &status);
    std::string result(text.size() + 16, '\0');
    for (;;) {
        status = U_ZERO_ERROR;
        const std::int32_t size = fold(no_locale, result.data(), static_cast<std::int32_t>(result.size()), text.data(),
                                       static_cast<std::int32_t>(text.size()), &status);
        if (status != U_BUFFER_OVERFLOW_ERROR && U_FAILURE(status)) throw std::runtime_error(u_errorName(status));
        const bool fits = static_cast<std::size_t>(size) <= result.size();
        result.resize(static_cast<std::size_t>(size));
        if (fits) return result;
    }
}

std::string_view without_plus(std::string_view text) {
    return text.starts_with('+') && !text.starts_with("+-") ? text.substr(1) : text;
}

template <class T>
std::optional<T> parse_integer(std::string_view text) {
    text = without_plus(text);
    T value{};
    const auto [end, code] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (code != std::errc() || end != text.data() + text.size()) return {};
    return value;
}

}

bool is_white_space(char32_t character) { return u_isUWhiteSpace(static_cast<UChar32>(character)); }
bool is_letter_or_digit(char32_t character) { return u_isalnum(static_cast<UChar32>(character)); }

std::string_view trim_start(std::string_view text) {
    while (!text.empty()) {
        std::size_t next = 0;
        if (static_cast<unsigned char>(text.front()) < 0x80 ? !is_ascii_space(text.front())
                                                            : !is_white_space(next_character(text, next)))
            break;
        text.remove_prefix(std::max<std::size_t>(next, 1));
    }
    return text;
}

std::string_view trim_end(std::string_view text) {
    while (!text.empty()) {
        std::size_t begin = text.size() - 1;
        if (static_cast<unsigned char>(text.back()) < 0x80 ? !is_ascii_space(text.back())
                                                           : !is_white_space(last_character(text, begin)))
            break;
        text = text.substr(0, begin);
    }
    return text;
}

std::string_view trim(std::string_view text) { return trim_end(trim_start(text)); }

std::string_view ascii_trim(std::string_view text) {
    while (!text.empty() && is_ascii_space(text.front())) text.remove_prefix(1);
    while (!text.empty() && is_ascii_space(text.back())) text.remove_suffix(1);
    return text;
}

std::string ascii_lower(std::string_view text) { return mapped(text, ascii_lower); }
std::string ascii_upper(std::string_view text) { return mapped(text, ascii_upper); }
std::string to_lower(std::string_view text) {
    return is_ascii(text) ? ascii_lower(text) : fold_case(text, ucasemap_utf8ToLower);
}
std::string to_upper(std::string_view text) {
    return is_ascii(text) ? ascii_upper(text) : fold_case(text, ucasemap_utf8ToUpper);
}

bool ascii_equal(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, [](char x, char y) { return ascii_lower(x) == ascii_lower(y); });
}

std::size_t count_characters(std::string_view text) {
    std::size_t count = 0;
    for (std::size_t at = 0; at < text.size(); ++count) next_character(text, at);
    return count;
}

std::string_view first_characters(std::string_view text, std::size_t count) {
    if (text.size() <= count) return text;
    std::size_t at = 0;
    for (; count > 0 && at < text.size(); --count) next_character(text, at);
    return text.substr(0, at);
}

std::vector<char32_t> characters(std::string_view text) {
    std::vector<char32_t> result;
    result.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) result.push_back(next_character(text, at));
    return result;
}

void append_character(std::string& text, char32_t character) {
    char bytes[U8_MAX_LENGTH];
    int size = 0;
    UBool failed = false;
    U8_APPEND(reinterpret_cast<std::uint8_t*>(bytes), size, U8_MAX_LENGTH, static_cast<UChar32>(character), failed);
    if (failed) return append_character(text, replacement);
    text.append(bytes, static_cast<std::size_t>(size));
}

std::string from_characters(std::u32string_view characters) {
    std::string text;
    for (char32_t character : characters) append_character(text, character);
    return text;
}

bool is_utf8(std::string_view text) { return simdjson::validate_utf8(text); }

std::string repair_utf8(std::string_view text) {
    if (is_utf8(text)) return std::string(text);
    std::string repaired;
    for (std::size_t at = 0; at < text.size();) append_character(repaired, next_character(text, at));
    return repaired;
}

std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    for (;;) {
        const std::size_t end = text.find(separator);
        parts.push_back(text.substr(0, end));
        if (end == text.npos) return parts;
        text.remove_prefix(end + 1);
    }
}

std::vector<std::string_view> split_white_space(std::string_view text) {
    std::vector<std::string_view> parts;
    std::size_t begin = 0;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t here = at;
        if (!is_white_space(next_character(text, at))) continue;
        if (here > begin) parts.push_back(text.substr(begin, here - begin));
        begin = at;
    }
    if (begin < text.size()) parts.push_back(text.substr(begin));
    return parts;
}

std::string join(const std::vector<std::string>& parts, std::string_view separator) {
    std::string text;
    for (const std::string& part : parts) {
        if (&part != &parts.front()) text += separator;
        text += part;
    }
    return text;
}

std::string replace_all(std::string text, std::string_view from, std::string_view to) {
    if (from.empty()) return text;
    for (std::size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size())
        text.replace(at, from.size(), to);
    return text;
}

std::optional<std::int64_t> parse_i64(std::string_view text) { return parse_integer<std::int64_t>(text); }
std::optional<std::uint64_t> parse_u64(std::string_view text) { return parse_integer<std::uint64_t>(text); }

std::optional<double> parse_f64(std::string_view text) {
    text = without_plus(text);
    double value = 0;
    const auto [end, code] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (end != text.data() + text.size() || code == std::errc::invalid_argument) return {};
    if (code == std::errc::result_out_of_range) {
        // from_chars doesn't say on which side.
        static const locale_t no_locale = newlocale(LC_ALL_MASK, "C", nullptr);
        value = strtod_l(std::string(text).c_str(), nullptr, no_locale);
    }
    return value;
}

}
