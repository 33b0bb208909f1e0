/*
 * Refuses pack texts that are too long, hold invisible characters or contain something like a link
 * or a long number. The checks of multiline texts and of whole JSON values both come down to
 * check_pack_text, one after turning line breaks into blanks, the other by recursion through
 * arrays and objects.
 */
#include "coach/reminders/packs/pack_texts.hpp"
#include <algorithm>
#include "base/core/patterns.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t longest_source = 1200, longest_value = 300;

Result<> unsafe() { return fail("unsafe_pack_text"); }

bool has_hidden_character(std::string_view text) {
    // Line breaks and tabs are control characters and fail here, so a multiline text must go
    // through in_one_line first; a tab is refused even then.
    static const Pattern hidden(R"([\p{Cc}\p{Cf}\p{Co}])");
    return hidden.is_in(text);
}

// A name such as "example.com" ends where no letter of any script follows.
bool has_address_or_number(std::string_view text) {
    // Four digits in a row pass, five don't.
    static const Pattern address(R"((?i)[a-z][a-z0-9+.-]*://|www\.|\p{Nd}{5,}|)"
                                 R"([a-z0-9][a-z0-9.-]*\.[a-z]{2,}(?:[^\p{L}\p{M}\p{Nd}\p{Nl}\p{Pc}]|\z))");
    return address.is_in(text);
}

}

Result<> check_pack_text(std::string_view text, std::size_t most_characters, EmptyText empty) {
    const bool is_missing = empty == EmptyText::refused && trim(text).empty();
    if (is_missing || count_characters(text) > most_characters || has_hidden_character(text) ||
        has_address_or_number(text))
        return unsafe();
    return {};
}

std::string in_one_line(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
    return text;
}

Result<> check_pack_multiline_text(std::string_view text) {
    return check_pack_text(in_one_line(std::string(text)), longest_source);
}

Result<> check_pack_value_texts(const Json& value) {
    if (const auto text = value.as_text()) return check_pack_text(*text, longest_value, EmptyText::allowed);
    for (const Json& item : value.items()) TRY(check_pack_value_texts(item));
    for (const Json::Member& member : value.members()) TRY(check_pack_value_texts(member.value));
    return {};
}

}
