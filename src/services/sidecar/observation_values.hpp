#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json_fields.hpp"

// Small readers that all parts of the sidecar's documents share.
namespace tarnivel::sidecar {

// The first two numbers of a list, with two decimals; null when it hasn't as many.
Json number_pair_of(const Json& list);
Json rounded_number_value(std::optional<double> value, int decimals);  // null for nothing
Json text_value_or_null(std::string_view text);                        // null for white space alone

// The first of the keys that holds a number
std::optional<double> first_number(const Json& value, Keys keys);

std::string_view sidecar_lane_text(std::string_view text);  // "top", "mid", "bot"; else "unknown"
std::string_view sidecar_team_text(std::string_view text);  // "ally", "enemy"; else "unknown"

std::optional<std::string> frame_id_text(const Json& document);
bool captured_since(const Json& document, std::uint64_t time_ms);
// Whether this time, in Unix milliseconds, is not ahead of now and at most so long ago
bool is_recent(const Json& time_ms, std::uint64_t now_ms, std::uint64_t limit_ms);

bool lies_between(const Json& number, double least, double most);

}
