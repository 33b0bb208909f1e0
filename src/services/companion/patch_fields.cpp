/*
 * Reads loosely written JSON fields as booleans, numbers, texts, lists and objects. The scalar
 * readers look for trimmed text first and otherwise take the value's own type; what can't be read
 * gives an empty optional. first_of tries places and names in order and stops at the first that
 * can be read, and the take functions change their field only then.
 */
#include "services/companion/patch_fields.hpp"
#include <limits>
#include "base/core/text.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

namespace {

std::optional<bool> yes_or_no(std::string_view text, Words yes, Words no) {
    if (one_of(text, yes)) return true;
    return one_of(text, no) ? std::optional(false) : std::nullopt;
}

}

std::optional<bool> read_patch_bool(const Json& value) {
    // Case matters here: "Yes" gives nothing, while the lenient reader takes it as true.
    const auto text = json_trimmed_text(value);
    return text ? yes_or_no(*text, {"true", "yes", "1", "y"}, {"false", "no", "0", "n"}) : value.as_bool();
}

std::optional<bool> read_patch_bool_lenient(const Json& value) {
    const auto text = json_trimmed_text(value);
    if (!text) return value.as_bool();
    return yes_or_no(ascii_lower(*text), {"1", "y", "on", "yes", "true", "active", "enabled"},
                     {"0", "n", "no", "off", "false", "disabled", "inactive"});
}

std::optional<std::uint64_t> read_patch_u64(const Json& value) {
    const auto text = json_trimmed_text(value);
    return text ? parse_u64(*text) : value.as_u64();
}

std::optional<std::uint32_t> read_patch_u32(const Json& value) {
    const auto number = read_patch_u64(value);
    // A missing number becomes the largest 64-bit one, so a single test turns away both unreadable
    // and too large values: 4294967295 passes, 4294967296 gives nothing.
    if (number.value_or(UINT64_MAX) > std::numeric_limits<std::uint32_t>::max()) return {};
    return static_cast<std::uint32_t>(*number);
}

std::optional<std::string_view> json_trimmed_text(const Json& value) {
    const std::string_view text = trim(value.as_text().value_or(""));
    return text.empty() ? std::nullopt : std::optional(text);
}

std::optional<std::string_view> read_patch_text_clipped(const Json& value) {
    const auto text = json_trimmed_text(value);
    // Trimmed before it is cut, so white space in front doesn't use up the limit.
    return text ? std::optional(first_characters(*text, longest_text)) : std::nullopt;
}

std::optional<std::vector<std::string>> read_patch_texts(const Json& value) {
    // An empty list counts as read and empties the field in take, as does one with no readable
    // item. Anything but a list leaves the field alone.
    if (!value.is_array()) return {};
    std::vector<std::string> texts;
    for (const Json& item : value.items())
        if (const auto text = json_trimmed_text(item)) texts.emplace_back(*text);
    return texts;
}

bool has_control_character(std::string_view text) {
    // Looks at decoded characters, not bytes, because the later bytes of ordinary UTF-8 letters
    // can lie between 0x80 and 0x9F.
    return std::ranges::any_of(characters(text), [](char32_t c) { return c < 0x20 || (c >= 0x7F && c <= 0x9F); });
}

bool is_plain_key(std::string_view text, std::size_t longest) {
    const auto is_plain = [](char32_t c) { return is_ascii_digit(c) || is_ascii_letter(c); };
    const auto is_allowed = [&](char c) { return is_plain(char32_t(c)) || std::string_view("-.:_").contains(c); };
    // The test for empty text has to come before text[0]. The length is in bytes, which for
    // accepted text equals its characters. "a.b" passes, ".a" does not.
    return !text.empty() && text.size() <= longest && is_plain(char32_t(text[0])) &&
           std::ranges::all_of(text, is_allowed);
}

const Json& read_patch_object(const Json& value, Keys keys) { return read_patch_object({{value, keys}}); }

const Json& read_patch_object(Places places) {
    // Static, so that the reference returned for a miss stays valid; any other points into the
    // caller's document.
    static const Json none;
    const Json* const found = first_of(places, [](const Json& value) { return value.is_object() ? &value : nullptr; });
    return found ? *found : none;
}

void take(std::string& text, Places places) {
    if (const auto said = first_of(places, json_trimmed_text)) text = *said;
}

// A false that was read counts as found and ends the search; the old value is kept only if no
// place had a readable one.
void take(bool& flag, Places places) { flag = first_of(places, read_patch_bool).value_or(flag); }

void take(std::vector<std::string>& texts, Places places) {
    if (auto said = first_of(places, read_patch_texts)) texts = *std::move(said);
}

}
