#pragma once
#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel {

// A name as it is compared: in lower case and without spaces; empty for what is no text
std::string identity_text(const Json& name);

// The place of the one entry that is the same player, by his puuid, his Riot id or his names alone. None when two could
// be meant, or when what they say of themselves differs anywhere.
std::optional<std::size_t> match_participant(std::span<const Json> roster, const Json& player);

}
