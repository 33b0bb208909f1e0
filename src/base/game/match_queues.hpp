#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"

// Which matches count for coaching: those on Summoner's Rift against people, in the usual queues. Records of old and
// foreign origin name their queue only in words, English or Chinese.
namespace tarnivel {

inline constexpr std::int64_t mayhem_queue = 2400;

bool is_standard_rift_game(const Json& record);
bool is_standard_or_listed_queue(const Json& record, std::span<const std::int64_t> more_queues);

// Whether its players have lanes: on Summoner's Rift alone. True for a record that doesn't tell where it was played.
bool has_lanes(const Json& match);

// One that says something about the player: no remake.
bool is_gpi_sample(const Json& record);
std::size_t count_gpi_samples(std::span<const Json> records);
bool needs_timeline_analysis(const Json& record);  // a sample that lacks what its timeline tells

}
