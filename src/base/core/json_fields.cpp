/*
 * Looks things up in loosely shaped documents. The functions that take several keys or values try
 * them in the order given and stop at the first that meets their condition; they differ in what
 * counts as a hit. A lookup without a hit gives null, an empty text or an empty optional, not an
 * error. Returned pointers, references and views lead into the value passed in, so it must outlive
 * them.
 */
#include "base/core/json_fields.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel {

bool json_is_present(const Json& value) {
    switch (value.kind()) {
        case Json::Kind::null:
            return false;
        case Json::Kind::text:
            return !trim(*value.as_text()).empty();
        case Json::Kind::array:
        case Json::Kind::object:
            return !value.empty();
        // Numbers and booleans count as present even when they are 0 or false.
        default:
            return true;
    }
}

bool json_values_equivalent(const Json& a, const Json& b) {
    if (a.is_array() && b.is_array()) return std::ranges::equal(a.items(), b.items(), json_values_equivalent);
    if (a.is_object() && b.is_object())
        return a.size() == b.size() && std::ranges::all_of(a.members(), [&](const Json::Member& member) {
                   // With equal sizes it is enough to find each key of `a` in `b`; the order of
                   // members doesn't matter.
                   const Json* other = b.find(member.key);
                   return other && json_values_equivalent(member.value, *other);
               });
    // As doubles, 1 equals 1.0. The test that there is a number at all keeps two values without
    // one from passing as equal.
    return a == b || (a.as_f64() && a.as_f64() == b.as_f64());
}

std::vector<std::string> texts_of(const Json& list) {
    std::vector<std::string> texts;
    // Elements that are no texts become empty strings, so the result keeps the length and
    // positions of the list.
    for (const Json& text : list.items()) texts.emplace_back(text_of(text));
    return texts;
}

const Json& record_by_id(const Json& list, const Json& id) {
    static const Json none;
    const auto records = list.items();
    const auto found = std::ranges::find_if(records, [&](const Json& record) { return record["id"] == id; });
    return found == records.end() ? none : *found;
}

const Json* first_object_field(const Json& value, Keys keys) {
    for (std::string_view key : keys)
        if (const Json* found = value.find(key); found && found->is_object() && !found->empty()) return found;
    return nullptr;
}

const Json* first_member(const Json& value, Keys keys) {
    for (std::string_view key : keys)
        if (const Json* found = value.find(key)) return found;
    return nullptr;
}

const Json& first_present_key(const Json& value, Keys keys) {
    static const Json none;
    const Json* found = first_member(value, keys);
    return found ? *found : none;
}

std::optional<std::int64_t> json_i64_or_text(const Json& value) {
    if (auto text = value.as_text()) return parse_i64(trim(*text));
    return value.as_i64();
}

std::string lenient_text(const Json& value) {
    if (auto text = value.as_text()) return std::string(trim(*text));
    return value.is_number() || value.as_bool() ? value.to_text() : std::string();
}

// For {"a": 1, "b": " ", "c": "x"} and the keys a, b, c this passes over the number and stops at b
// with an empty text, where first_nonempty_text goes on to c.
std::string_view json_first_string(const Json& value, Keys keys) {
    for (std::string_view key : keys)
        if (auto text = value[key].as_text()) return trim(*text);
    return {};
}

std::string_view first_nonempty_text(const Json& value, Keys keys) {
    for (std::string_view key : keys)
        if (const std::string_view text = trim(value[key].as_text().value_or("")); !text.empty()) return text;
    return {};
}

namespace {
std::optional<std::int64_t> wrapped_i64(const Json& value) {
    if (auto number = value.as_i64()) return number;
    // The bits are kept and the sign changes: 18446744073709551615 becomes -1.
    if (auto large = value.as_u64()) return static_cast<std::int64_t>(*large);
    return {};
}
}

std::optional<std::int64_t> json_first_integer(JsonValues values) {
    for (const Json& value : values)
        if (auto number = wrapped_i64(value)) return number;
    return {};
}

std::optional<std::int64_t> json_first_integer(const Json& value, Keys keys) {
    for (std::string_view key : keys)
        if (auto number = wrapped_i64(value[key])) return number;
    return {};
}

std::optional<double> json_first_number(JsonValues values) {
    for (const Json& value : values)
        if (auto number = value.as_f64()) return number;
    return {};
}

bool is_truthy_text(std::string_view text) {
    constexpr std::string_view says_nothing[] = {"", "0", "none", "null", "empty", "unknown", "general", "undefined"};
    // The text has to match as a whole: "none" says nothing, "none left" does say something.
    return std::ranges::none_of(says_nothing, [text = trim(text)](auto each) { return ascii_equal(text, each); });
}

void append_nonempty(Json& object, std::string_view key, std::string_view text) {
    // A blank text leaves a member that is already there untouched.
    if (text = trim(text); !text.empty()) object.set(key, text);
}

}
