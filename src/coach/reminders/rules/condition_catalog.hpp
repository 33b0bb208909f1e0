#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// The kinds of conditions that a reminder can have, and what their fields may hold.
namespace tarnivel::coach {

const Json& condition_catalog();
bool condition_catalog_choices(const Json& condition);  // a known kind, with allowed values where there is a choice

const Json& numeric_spec_of(std::string_view kind, std::string_view field);  // null when there is none
bool within_numeric_spec(std::string_view kind, std::string_view field, const Json& value);

// Why the jungler's call is as it is, in words
std::optional<std::string_view> jungle_locale_texts(std::string_view key, bool english);

// Champions that start fights; empty until the list has been approved.
const Json& engage_champions();

}
