/*
 * Removes leftover temporary files from a folder, and takes the rights of other users from a
 * folder and its files.
 */
#include "base/core/data_folder.hpp"
#include "base/core/patterns.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

void remove_left_temporaries(const fs::path& folder) {
    static const Pattern temporary_name(R"(.+\.\d+-\d+\.tmp)");  // as replace_file chooses them
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        std::error_code ignored;
        // A file that can't be removed is passed over: its error is kept apart from the one that
        // ends the loop.
        if (temporary_name.matches(entry->path().filename().native())) fs::remove(entry->path(), ignored);
    }
}

Result<> make_private(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    const auto close = [&](const fs::path& path) {
        // Only takes bits away: 0755 becomes 0700, 0644 becomes 0600.
        constexpr auto others = fs::perms::group_all | fs::perms::others_all;
        if (!error) fs::permissions(path, others, fs::perm_options::remove, error);
    };
    close(folder);
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (entry->symlink_status(error).type() == fs::file_type::regular) close(entry->path());
    if (error) return fail(error.message());
    return {};
}

}
