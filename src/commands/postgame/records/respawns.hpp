#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"

namespace tarnivel::commands {

// The recorded samples at which the reviewed player was alive again, each with his side. Takes the samples in their
// order; empty when he never was seen to come back.
Json postgame_respawns(std::int64_t game_id, std::span<const Json> samples);

}
