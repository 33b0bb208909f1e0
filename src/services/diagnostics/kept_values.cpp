/*
 * Reads a JSON value as one kind, tests it, and hands back either that same value or null. Nothing
 * is converted or cut to fit, so a value that passed meets the same test again in a second pass.
 */
#include "services/diagnostics/kept_values.hpp"
#include <algorithm>

namespace tarnivel::diagnostics {

Json kept_flag(const Json& value) { return value.as_bool() ? value : Json(); }

Json kept_count(const Json& value, std::uint64_t most) {
    const auto count = value.as_u64();
    return count && *count <= most ? value : Json();
}

Json kept_count_between(const Json& value, std::uint64_t least, std::uint64_t most) {
    // What is no count is taken as 0 here; with a least of 0 it gets past this test and
    // kept_count() refuses it.
    return value.as_u64().value_or(0) >= least ? kept_count(value, most) : Json();
}

Json kept_code(const Json& value) {
    const auto code = value.as_i64();
    // 2147483648 becomes null instead of wrapping round to a negative code.
    return code && std::in_range<std::int32_t>(*code) ? value : Json();
}

Json kept_number(const Json& value, double most) {
    const auto number = value.as_f64();
    // NaN fails these comparisons and infinity the default upper bound, so neither is kept.
    return number && *number >= 0 && *number <= most ? value : Json();
}

Json kept_word(const Json& value, Words allowed) {
    const auto word = value.as_text();
    return word && one_of(*word, allowed) ? value : Json();
}

Json kept_word_or_omitted(const Json& value, Words allowed) {
    // Null stays null, and the word "omitted", though it need not be in the list, comes out as
    // itself again.
    return value.is_null() || !kept_word(value, allowed).is_null() ? value : Json(omitted);
}

bool diagnostic_text_has_foreign_char(std::string_view text, TextSigns signs) {
    const std::string_view allowed = signs == TextSigns::label ? "._-+" : "_-.:";
    return !std::ranges::all_of(text, [&](char c) {
        const auto byte = static_cast<unsigned char>(c);
        return is_ascii_letter(byte) || is_ascii_digit(byte) || allowed.contains(c);
    });
}

bool is_device_name(std::string_view text) {
    constexpr std::size_t longest = 160;
    constexpr std::u32string_view signs = U" ()[]-_.+®™";
    const auto letters = characters(text);
    return !letters.empty() && letters.size() <= longest &&
           std::ranges::all_of(letters, [&](char32_t c) { return is_letter_or_digit(c) || signs.contains(c); });
}

Json kept_device_name(const Json& value) {
    const auto name = value.as_text();
    return name && is_device_name(*name) ? value : Json();
}

}
