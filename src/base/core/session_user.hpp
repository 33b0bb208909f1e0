#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>

// Other people's programs and files on this machine aren't the player's, whatever they call themselves.
namespace tarnivel {

using UserId = std::uint32_t;

// The user whose session this is, also in the copy that an administrator restart has started as root.
UserId session_user();

// Root counts as the player too: nothing here is closed to it anyway.
bool is_player(UserId user);

std::optional<UserId> owner_of(const std::filesystem::path& path);  // of a link itself; nothing where nothing is

}
