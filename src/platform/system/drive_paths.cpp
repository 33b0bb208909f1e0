/*
 * Takes Windows paths apart and joins them as plain text, without touching the disk.
 */
#include "platform/system/drive_paths.hpp"

namespace tarnivel {

namespace {

constexpr std::size_t root_length = 3;  // "C:\\"

std::string_view without_end(std::string_view path) {
    while (path.size() > root_length && path.ends_with('\\')) path.remove_suffix(1);
    return path;
}

}

std::string_view drive_path_name(std::string_view path) {
    path = without_end(path);
    // Without a backslash rfind() gives npos, and adding 1 wraps to 0: the whole path is the name.
    return path.substr(path.rfind('\\') + 1);
}

std::optional<std::string> drive_path_parent(std::string_view path) {
    path = without_end(path);
    if (path.size() <= root_length) return {};
    // For "C:\Games" the last backslash is at 2, but 3 characters are kept, giving "C:\".
    return std::string(path.substr(0, std::max(path.rfind('\\'), root_length)));
}

std::string inside_drive_path(std::string_view folder, std::string_view rest) {
    std::string path(without_end(folder));
    if (!path.ends_with('\\')) path += '\\';
    return path.append(rest);
}

}
