#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include "base/core/result.hpp"
#include "platform/net/loopback_server.hpp"
#include "platform/web_view/schemes.hpp"

namespace tarnivel::overlays {

// A path that can't lead out of a folder, whatever system reads it: nothing absolute, no "..", drive or share.
bool is_inner_path(std::string_view path);

// The file below the folder, links followed. Fails with "forbidden" when it lies elsewhere and with "not_found" when it
// isn't a file. The disk isn't touched for a path that isn't an inner one.
Result<std::filesystem::path> file_beneath(const std::filesystem::path& folder, std::string_view path);

// A whole file, as a picture or data. A page among them is no page of the program and runs nothing.
SchemeResponse serve_file(const std::filesystem::path& folder, std::string_view path);

// A recording or a part of it. Long ones are only given in parts.
SchemeResponse serve_recording(const std::filesystem::path& folder, std::string_view path, bool is_head,
                               std::string_view range);

// The same for players, which stop for good where a part ends earlier than they asked: always the whole of it.
Result<FileAnswer> open_recording(const std::filesystem::path& folder, std::string_view path, std::string_view range);

}
