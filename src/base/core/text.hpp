#pragma once
#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Texts are UTF-8. Names that begin with ascii_ leave everything else as it is.
namespace tarnivel {

std::string_view trim(std::string_view text);  // Unicode white space on both sides, U+3000 included
std::string_view trim_start(std::string_view text);
std::string_view trim_end(std::string_view text);
std::string_view ascii_trim(std::string_view text);

std::string to_lower(std::string_view text);  // full Unicode, without a locale
std::string to_upper(std::string_view text);
std::string ascii_lower(std::string_view text);
std::string ascii_upper(std::string_view text);
bool ascii_equal(std::string_view a, std::string_view b);  // without regard to ASCII case

constexpr bool is_ascii_digit(char32_t c) { return c >= '0' && c <= '9'; }
constexpr bool is_ascii_letter(char32_t c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

std::size_t count_characters(std::string_view text);
std::string_view first_characters(std::string_view text, std::size_t count);  // never cuts inside a character
std::vector<char32_t> characters(std::string_view text);                      // U+FFFD for bytes that aren't UTF-8
std::string from_characters(std::u32string_view characters);
void append_character(std::string& text, char32_t character);
bool is_utf8(std::string_view text);
std::string repair_utf8(std::string_view text);  // U+FFFD for what isn't UTF-8
bool is_white_space(char32_t character);
bool is_letter_or_digit(char32_t character);

using Words = std::initializer_list<std::string_view>;
inline bool one_of(std::string_view text, Words words) { return std::ranges::find(words, text) != words.end(); }

std::vector<std::string_view> split(std::string_view text, char separator);
std::vector<std::string_view> split_white_space(std::string_view text);
std::string join(const std::vector<std::string>& parts, std::string_view separator);
std::string replace_all(std::string text, std::string_view from, std::string_view to);

// The whole text must be a number; a leading "+" is taken. Never looks at the locale.
std::optional<std::int64_t> parse_i64(std::string_view text);
std::optional<std::uint64_t> parse_u64(std::string_view text);
std::optional<double> parse_f64(std::string_view text);  // infinity for what is too large, and for its names

}
