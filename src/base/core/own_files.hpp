#pragma once
#include <filesystem>
#include "base/core/file_streams.hpp"

// Files are made and changed only where the player's own paths lead.
namespace tarnivel {

// Holds a folder whose files are to be made or changed, whatever becomes of its path: for openat() and its like. Fails
// with "foreign_link" where a link on the way is another user's: he would choose what is written on.
Result<OpenFile> open_own_folder(const std::filesystem::path& folder);

// A file in a folder that is held. Never through a link at its own place.
Result<OpenFile> open_in(const OpenFile& folder, const std::filesystem::path& name, int flags, unsigned mode);

// Made when it is missing, with its folders. Only its owner can read it.
Result<OpenFile> open_for_appending(const std::filesystem::path& path);

// Leads to the open file itself, whatever becomes of its own path: for libraries that open files on their own.
std::filesystem::path path_to(const OpenFile& file);

}
