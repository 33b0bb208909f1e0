#pragma once
#include <initializer_list>
#include <string_view>
#include "base/core/json.hpp"

// Readers for documents that carry the same thing under several names and in several places.
namespace tarnivel {

using Keys = std::initializer_list<std::string_view>;

// Not null, not a text of white space alone, not an empty array or object.
bool json_is_present(const Json& value);
inline bool json_is_blank(const Json& value) { return !json_is_present(value); }

// The first of the keys that holds a non-empty object; else none.
const Json* first_object_field(const Json& value, Keys keys);

// The first key that the object has at all, also with null; else none.
const Json* first_member(const Json& value, Keys keys);

}
