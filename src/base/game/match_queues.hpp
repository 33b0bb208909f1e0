#pragma once
#include <algorithm>
#include <cstdint>
#include <span>
#include "base/core/json.hpp"

namespace tarnivel {

// The game's queues by the client's numbers. What a season adds or takes away is changed here.
inline constexpr std::int64_t ranked_solo_queue = 420, ranked_flex_queue = 440, aram_queue = 450;
inline constexpr std::int64_t mayhem_queues[] = {2400, 3270};
constexpr bool is_ranked_queue(std::int64_t queue) { return queue == ranked_solo_queue || queue == ranked_flex_queue; }

// On Summoner's Rift against people: what is coached and reviewed
inline constexpr std::int64_t usual_queues[] = {400, 420, 430, 440, 480, 490};
// Narrower ones: whose drafts the service knows, whose players stay dead for the times that we know, and those before
// there was swift play, which invitations, the pool of champions and the minimap's reader go by
inline constexpr std::int64_t advised_draft_queues[] = {400, 420, 440};
inline constexpr std::int64_t known_respawn_queues[] = {400, 420, 430, 440};
inline constexpr std::int64_t queues_before_swift_play[] = {400, 420, 430, 440, 490};

// Others whose matches the player's list has while he plays there
inline constexpr std::int64_t queues_listed_while_played[] = {aram_queue, 900, 1400, 1700, 1900, 2300};

constexpr bool has_queue(std::span<const std::int64_t> queues, std::int64_t queue) {
    return std::ranges::find(queues, queue) != queues.end();
}
constexpr bool is_usual_queue(std::int64_t queue) { return has_queue(usual_queues, queue); }
constexpr bool is_mayhem_queue_id(std::int64_t queue) { return has_queue(mayhem_queues, queue); }

// Which matches count for coaching: those in the usual queues. Records of old and foreign origin name their queue only
// in words, English or Chinese.
bool is_standard_rift_game(const Json& record);
bool is_standard_or_listed_queue(const Json& record, std::span<const std::int64_t> more_queues);

// Whether its players have lanes: on Summoner's Rift alone. True for a record that doesn't tell where it was played.
bool has_lanes(const Json& match);

// One that says something about the player: no remake.
bool is_gpi_sample(const Json& record);
std::size_t count_gpi_samples(std::span<const Json> records);
bool needs_timeline_analysis(const Json& record);  // a sample that lacks what its timeline tells

}
