#pragma once
#include <cstdint>
#include <limits>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/text.hpp"

// What a record that leaves the program may hold: values that can't tell who the player is. Others become null, or
// "omitted" where support should see that there was something. What was let through once is let through again.
namespace tarnivel::diagnostics {

inline constexpr std::string_view omitted = "omitted";

Json kept_flag(const Json& value);
Json kept_count(const Json& value, std::uint64_t most = std::numeric_limits<std::uint64_t>::max());
Json kept_count_between(const Json& value, std::uint64_t least, std::uint64_t most);
Json kept_code(const Json& value);                                                      // of 32 bits, with its sign
Json kept_number(const Json& value, double most = std::numeric_limits<double>::max());  // from 0, as it is written
Json kept_word(const Json& value, Words allowed);
Json kept_word_or_omitted(const Json& value, Words allowed);

// Whether a short text has a character that belongs into neither a version nor a name: besides ASCII letters and digits
// only four are allowed in each.
enum class TextSigns { label, key };  // ". _ - +" and "_ - . :"
bool diagnostic_text_has_foreign_char(std::string_view text, TextSigns signs);
bool is_device_name(std::string_view text);  // of a graphics adapter, in the letters of any language
Json kept_device_name(const Json& value);

}
