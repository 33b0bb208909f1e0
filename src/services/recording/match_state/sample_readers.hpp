#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// How reviews read recorded samples: what is missing, of another kind or out of range is nothing, never a guess.
namespace tarnivel::recording {

std::optional<double> sample_number(const Json& value);  // to thousandths; also from a text
std::optional<std::int64_t> sample_integer(const Json& value);
std::optional<double> sample_unit_ratio(const Json& value);  // from 0 to 1
std::optional<std::int64_t> sample_participant_id(const Json& entry);
std::optional<std::string_view> sample_token(const Json& value);  // an id, without anything that a sentence has

std::optional<std::int64_t> sample_game_time_ms(const Json& record);
std::optional<std::string> recording_sample_ref(const Json& record);  // "recording_sample:12:65000"

// "TOP", "JUNGLE", "MIDDLE", "BOTTOM" or "UTILITY", of the words that the screen's readers use; else empty
std::string_view canonical_team_position(std::string_view text);

}
