/*
 * Goes from an entry of the recordings' index to the folder that holds its sceneIndexPath, and
 * hands a file in there to a reader line by line.
 */
#include "services/recording/minimap/session_lines.hpp"
#include <fstream>
#include "base/core/json_fields.hpp"
#include "services/recording/files/safe_files.hpp"

namespace tarnivel::recording {

std::filesystem::path session_directory_of_entry(const Json& entry) {
    return std::filesystem::path(text_of(entry["sceneIndexPath"])).parent_path();
}

void read_session_lines(const Json& entry, const SessionLines& lines,
                        const std::function<bool(std::string_view)>& read) {
    const std::filesystem::path folder = session_directory_of_entry(entry), file = folder / lines.file;
    std::error_code unknown;
    // A size that can't be told counts like one that is too large, and no line is read. A file of
    // exactly the bound still is.
    if (!entry["sessionId"].is_text() || folder.empty() || !file_within_directory(folder, file) ||
        std::filesystem::file_size(file, unknown) > lines.largest_file || unknown)
        return;
    std::ifstream stream(file, std::ios::binary);
    for (std::string line; std::getline(stream, line);)
        if (!read(line)) return;
}

}
