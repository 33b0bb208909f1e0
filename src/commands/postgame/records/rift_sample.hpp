#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::commands {

// A recorded moment of a usual match, and its place in the recordings. Everything points into the sample.
struct RiftSample {
    std::string_view id, recording, segment;
    std::uint64_t time_ms = 0;  // of the game
    std::span<const Json> players;
};
std::optional<RiftSample> rift_sample(std::int64_t game_id, const Json& sample);  // none when anything is missing

// Whether somebody was dead, as far as that was seen at this moment
std::optional<bool> seen_dead(const Json& player);

}
