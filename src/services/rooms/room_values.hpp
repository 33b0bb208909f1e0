#pragma once
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"

// What is shown to others is picked out of the program's documents by these: short texts, plain numbers, known roles.
namespace tarnivel::rooms {

// The first that isn't null; else null.
const Json& first_value(JsonValues values);
const Json& first_value(const Json& value, Keys keys);

std::string first_text(const Json& value, Keys keys);  // that isn't empty, as `lenient_text` reads them

std::optional<double> read_number(const Json& value);  // also out of a text
std::optional<double> first_number(const Json& value, Keys keys);

std::span<const Json> first_items(const Json& list, std::size_t count);

// Texts, and records that have one, of a list's first items
struct ListLimits {
    std::size_t items, characters;
};
Json::Items text_list(const Json& list, ListLimits limits);

std::string_view room_role(std::string_view name);  // "TOP", "JUNGLE", "MID", "ADC", "SUPPORT" or empty
Json hero_summary(const Json& value);               // {id, key, name} as far as they are known; null without any

// The lanes of a forecast, which are a list or stand under their roles; each names its role.
Json forecast_lanes(const Json& forecast);

// Sets what has content and leaves out the rest.
void set_present(Json& object, std::string_view key, Json value);

}
