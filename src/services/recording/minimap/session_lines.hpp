#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string_view>
#include "base/core/json.hpp"

// How the records of the minimap are found again in a recording, line by line.
namespace tarnivel::recording {

// The folder that an entry of the index of recordings speaks of; empty when it names none.
std::filesystem::path session_directory_of_entry(const Json& entry);

// Hands over one line after the other until the reader returns false. A file that is too large, or that doesn't really
// lie in the recording's folder, has none.
struct SessionLines {
    std::string_view file;
    std::uintmax_t largest_file = 0;
};
void read_session_lines(const Json& entry, const SessionLines& lines,
                        const std::function<bool(std::string_view)>& read);

}
