#pragma once
#include <cstddef>
#include <optional>
#include <span>
#include "base/core/json.hpp"

namespace tarnivel {

// The place of the one entry that is the same player, by his puuid, his Riot id or his names alone. None when two could
// be meant, or when what they say of themselves differs anywhere.
std::optional<std::size_t> match_participant(std::span<const Json> roster, const Json& player);

}
