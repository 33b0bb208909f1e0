#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json_fields.hpp"

// Readers for the documents of finished matches. The League client, the match-history service and our own older files
// write the same field as an integer, a float or a text. The readers differ in what they take, and ids, keys of tables
// and scores rest on it, so none stands in for another:
//
//                         " 7 "   "7.0"   7.0    7.5   true   neither
//   json_i64_or_zero        0       0      0      0      0       0
//   lenient_i64             7       0      0      0      0       0     (base/core/json_fields)
//   json_i64_untrimmed    none    none     7     none   none    none
//   json_i64_rounded        7       7      7     none   none    none
//   json_i64_coerced        7       0      7      7      1       0
//   lenient_integer         7       7      7      8      1       0
namespace tarnivel {

std::int64_t json_i64_or_zero(const Json& value);
std::optional<std::int64_t> json_i64_untrimmed(const Json& value);
std::optional<std::int64_t> json_integer(const Json& value);      // the same, but no text
std::optional<std::int64_t> json_i64_rounded(const Json& value);  // within a millionth of an integer
std::int64_t json_i64_coerced(const Json& value);
std::int64_t lenient_integer(const Json& value);

// A number, or a text that holds one; never infinite. The second takes true and false for 1 and 0 too.
std::optional<double> json_finite_f64(const Json& value);
std::optional<double> lenient_number(const Json& value);

// True for true, for integers but 0, and for texts such as "1" and "true" in any case. Each reader has its own words:
// all know "win", the second also "yes", the third also "victory". Floats are never true.
bool json_bool_lenient(const Json& value);
bool json_flag_coerced(const Json& value);
bool json_truthy(const Json& value);

std::string json_id_text(const Json& value);  // a trimmed text, or an integer in decimal; else empty
inline std::string_view json_trimmed_string(const Json& value) { return trim(text_of(value)); }

// Of what the League client shows right after a match
std::optional<std::int64_t> end_of_game_stats_game_id(const Json& stats);

// Of a participant: the member itself, else the one among the "stats"; or the other way round. Null when there is
// neither.
const Json& participant_stat(const Json& participant, std::string_view key);
const Json& stat_or_own(const Json& participant, std::string_view key);

}
