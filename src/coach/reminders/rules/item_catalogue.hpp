#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// What reminders know of items: their names, and the categories that a rule can ask for: "anti_heal", "qss",
// "spellshield", "stasis", "magic_resist", "armor" and "first_legendary".
namespace tarnivel::coach {

std::optional<std::string_view> item_display_name(std::uint64_t id, bool is_english);
bool is_in_item_name(std::string_view part);   // of any item, in either language
std::string_view item_kind(std::uint64_t id);  // "component", "completed", "boots" and others; empty when not known
const Json& item_catalogue_version();

bool is_key_item(std::uint64_t id);        // one that changes every fight, whoever has it
bool is_finished_item(std::uint64_t id);   // one of the great ones
bool is_announced_item(std::uint64_t id);  // a key or finished one that is bought: some only grow out of others

bool is_item_category(std::string_view name);
std::optional<std::string_view> item_category_called(std::string_view chinese_name);
// False for what isn't known.
bool category_has_item(std::string_view category, std::uint64_t id);
bool category_first_only(std::string_view category);  // it counts for a player's first item of it in a match

}
