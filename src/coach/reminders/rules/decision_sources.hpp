#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Some conditions wait for a call that another part of the coach decides: a "resource_call" for laners, a "jungle_call"
// for the jungler. This table says who gets them and what they can be.
namespace tarnivel::coach {

const Json& decision_source(std::string_view kind);  // null for other kinds
std::vector<std::string_view> decision_source_positions(std::string_view kind);
std::vector<std::string_view> decision_source_outcomes(std::string_view kind);
bool decision_source_delivers_state(std::string_view kind);  // else events

// "maxAgeMs" or "pollIntervalMs"
std::optional<std::uint64_t> decision_source_duration_ms(std::string_view kind, std::string_view key);

}
