#pragma once
#include <cstddef>
#include <limits>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

// What may leave a record for others to read
struct JsonBounds {
    static constexpr std::size_t all = std::numeric_limits<std::size_t>::max();
    std::size_t most_items = all;    // of a list, the first ones
    std::size_t most_members = all;  // of an object, by their keys
    Json (*text)(std::string_view);  // what becomes of a text
    bool (*is_private)(std::string_view key);
    bool keeps_nulls = false;  // else what is null, or becomes so, is left out
};

// What lies deeper than that is null.
Json bounded_copy(const Json& value, int depth, const JsonBounds& bounds);

// The first characters, and "…" where there were more
Json shortened_text(std::string_view text, std::size_t most_characters);

}
