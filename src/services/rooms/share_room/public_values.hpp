#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "services/rooms/room_values.hpp"

// The program's documents know more than friends may see: ids of players, tokens, how something was found out. Nothing
// is passed on whole: each value is asked for by its name, and these readers leave out what nobody else may know.
namespace tarnivel::rooms {

bool is_internal_key(std::string_view key);  // in any spelling: "hostSecret", "x_puuid", "debugInfo"

// Without internal keys, deep nesting and long lists; null for what is dropped.
Json public_value(const Json& value, int depth = 0);
Json public_members(const Json& source, Keys keys);  // an object of those that are there

bool is_scalar(const Json& value);
void copy_scalars(Json& target, const Json& source, Keys keys);

// The first source decides before the first key: a value under any of its names in one document comes before the next.
const Json& first_present(JsonValues sources, Keys keys);

Json text_items(const Json& list, std::size_t limit);  // scalars, and the texts of records
bool is_yes(const Json& value);                        // true, another number than 0, "yes", "true", "1"
std::string_view draft_role(const Json& name);         // "TOP", "JUNGLE", "MID", "ADC", "SUPPORT" or empty
inline constexpr std::int64_t last_champion_id = 10'000;
std::int64_t clamped(const Json& value, std::int64_t most);  // from 0; 0 for what is no integer

// A whole number of things, also written as 12.0
std::optional<std::int64_t> sample_count(const Json& value);

}
