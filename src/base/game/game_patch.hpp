/*
 * Reads the first two parts of a game version as numbers, so that 16.9 sorts before 16.10, which
 * text would put the other way round.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>
#include "base/core/text.hpp"

namespace tarnivel {

// {16, 24} of the game's version "16.24.1.5177"
using GamePatch = std::pair<std::uint64_t, std::uint64_t>;
inline std::optional<GamePatch> game_patch(std::string_view version) {
    const auto parts = split(version, '.');
    if (parts.size() < 2) return {};
    const auto major = parse_u64(parts[0]), minor = parse_u64(parts[1]);
    return major && minor ? std::optional(GamePatch(*major, *minor)) : std::nullopt;
}

}
