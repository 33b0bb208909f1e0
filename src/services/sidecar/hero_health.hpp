#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::sidecar {

// Whom the health bars of a frame are compared with. The hero's id is empty when the frame doesn't tell it.
struct OwnHero {
    std::string_view hero_id, champion;
};

// One health bar of the frame as the coach reads it, with the champion where it is known.
Json hero_health_estimate(const Json& hero, const OwnHero& self, const Json& observation, std::uint64_t now_ms);

}
