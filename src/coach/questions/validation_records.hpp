#pragma once
#include <initializer_list>
#include <string_view>
#include "base/core/json.hpp"

// Some answers are given only once recorded matches have shown that they are right. What was measured stands beside the
// figures that they rest on, in resources/game/.
namespace tarnivel::coach {

bool is_digest(const Json& value);  // SHA-256 as hexadecimal digits
bool has_digests(const Json& record, std::initializer_list<std::string_view> keys);

// {n, correct, precision, harmful_errors, unique_games, …}: counted in the unit, and often enough, without any harm
bool was_measured(const Json& record, std::string_view unit);
// And it was right nine times out of ten.
bool was_right_often_enough(const Json& record, std::string_view unit);

}
