#pragma once
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/text.hpp"

// Readers for documents that carry the same thing under several names and in several places.
namespace tarnivel {

using Keys = std::initializer_list<std::string_view>;

// Not null, not a text of white space alone, not an empty array or object.
bool json_is_present(const Json& value);
inline bool json_is_blank(const Json& value) { return !json_is_present(value); }

// The text as it stands; empty for everything else.
inline std::string_view text_of(const Json& value) { return value.as_text().value_or(""); }
std::vector<std::string> texts_of(const Json& list);
bool one_of(const std::same_as<Json> auto& value, Words words) {
    return value.is_text() && one_of(text_of(value), words);
}

// The first record of a list whose "id" is this one; else null.
const Json& record_by_id(const Json& list, const Json& id);

// The same content, whether a number is stored as an integer or not.
bool json_values_equivalent(const Json& a, const Json& b);

// The first of the keys that holds a non-empty object; else none.
const Json* first_object_field(const Json& value, Keys keys);

// The first key that the object has at all, also with null; else none.
const Json* first_member(const Json& value, Keys keys);
const Json& first_present_key(const Json& value, Keys keys);  // the same, and null where there is none

// An integer, or a text that holds one in decimal; floats don't count.
std::optional<std::int64_t> json_i64_or_text(const Json& value);
inline std::int64_t lenient_i64(const Json& value) { return json_i64_or_text(value).value_or(0); }

// Ids of zero or less only say that there is none.
inline std::optional<std::int64_t> positive(std::optional<std::int64_t> id) {
    return id.value_or(0) > 0 ? id : std::nullopt;
}

// A trimmed text, or a number or boolean as it is written; else empty.
std::string lenient_text(const Json& value);

// Trimmed texts that point into the value; empty when there is none. The first key that holds a text decides, even an
// empty one; or the first that holds more than white space.
std::string_view json_first_string(const Json& value, Keys keys);
std::string_view first_nonempty_text(const Json& value, Keys keys);

// The first of the values that is an integer; what only fits without a sign wraps around. Or the first number.
using JsonValues = std::initializer_list<std::reference_wrapper<const Json>>;
std::optional<std::int64_t> json_first_integer(JsonValues values);
std::optional<std::int64_t> json_first_integer(const Json& value, Keys keys);
std::optional<double> json_first_number(JsonValues values);

// False for texts that only say that there is nothing: empty ones, "0", "none", "unknown" and the like.
bool is_truthy_text(std::string_view text);

// Sets the member to the trimmed text, unless that is empty.
void append_nonempty(Json& object, std::string_view key, std::string_view text);

}
