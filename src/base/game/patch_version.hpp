#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// Which version of the game runs, as documents tell it.
namespace tarnivel {

struct LiveMatch;

// "16.15.1.5177" of " 16.15.1.5177+release"; nothing for what isn't a version.
std::optional<std::string> parse_game_version(const Json& value);

// What the running game's own document says; where it says nothing, the other value: a version, or a record with
// "gameVersion" or "version". Nothing when neither names one; fails when one names what can't be, or the record two.
Result<std::optional<std::string>> extract_game_version(const Json& snapshot, const Json& other);

// "16.15" of the same
std::optional<std::string> game_patch_version(const Json& snapshot, const Json& other);

std::optional<std::string> played_patch(const LiveMatch& match);

}
