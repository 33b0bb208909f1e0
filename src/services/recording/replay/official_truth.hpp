#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What of a recorded match may leave this machine, once the player agrees to that: numbers and places, but no name.
namespace tarnivel::recording {

// Whether all documents of a recording speak of one match of this player, in which ten people played on the usual map.
// The match, or "match_not_bound" or "match_not_eligible". Without a sample, whether one can say so at all.
Result<> check_official_record(const Json& manifest, const Json& evidence, std::string_view account_key,
                               std::string_view user_scope_key);
Result<Json> check_recorded_game_binding(const Json& manifest, const Json& evidence, const Json& sample,
                                         std::string_view account_key, std::string_view user_scope_key);

// What happened in the match, out of its official record: "official_truth_v1"
std::optional<Json> collect_telemetry_match_source(const Json& evidence, const Json& sample, std::uint64_t game_id);

// Readers for official documents, in which the same number may be an integer or not
std::optional<std::uint64_t> lenient_u64(const Json& value);
std::optional<std::uint64_t> participant_id_in_range(const Json& value);  // 1 to 10
std::string bounded_text(const Json& value, std::size_t longest);         // empty also for what may be a player's name
const Json& own_or_in_stats(const Json& participant, std::string_view key);

}
