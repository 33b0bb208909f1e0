#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json_fields.hpp"

// Readers for what pages and the backend report of themselves. They write the same thing in many ways, and what can't
// be read changes nothing.
namespace tarnivel::companion {

std::optional<bool> read_patch_bool(const Json& value);          // also "true", "yes", "1", "y" and their opposites
std::optional<bool> read_patch_bool_lenient(const Json& value);  // in any case, and words such as "on" and "active"

// Whole numbers, also as texts. Times are such numbers, too.
std::optional<std::uint32_t> read_patch_u32(const Json& value);
std::optional<std::uint64_t> read_patch_u64(const Json& value);

// Without the white space around it; nothing when no more than that is there. It lies in the value.
std::optional<std::string_view> json_trimmed_text(const Json& value);
std::optional<std::string_view> read_patch_text_clipped(const Json& value);   // the same, cut to what a page shows
std::optional<std::vector<std::string>> read_patch_texts(const Json& value);  // those of a list that can be read

bool has_control_character(std::string_view text);
// ASCII letters and digits, and any of "-.:_" behind the first one; at most so many
bool is_plain_key(std::string_view text, std::size_t longest);

// Under the first of the keys that has one; else null
const Json& read_patch_object(const Json& value, Keys keys);

// One part of a document and the names under which something may stand there
struct Place {
    const Json& part;
    Keys names;
};
using Places = std::initializer_list<Place>;

// The first that can be read
template <class Read>
auto first_of(Places places, Read read) {
    for (const Place& place : places)
        for (const std::string_view name : place.names)
            if (auto found = read(place.part[name])) return found;
    return decltype(read(Json()))();
}
const Json& read_patch_object(Places places);

// The field stays as it is where nothing can be read.
void take(std::string& text, Places places);
void take(bool& flag, Places places);
void take(std::vector<std::string>& texts, Places places);

}
