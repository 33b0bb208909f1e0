/*
 * Answers whether a path really is what and where it claims to be, and lists or cleans up folders
 * on that basis. The checks rest on two looks at a path: own_status sees a link as a link, while
 * real_path follows links to where they end. The first turns away a path that is itself a link,
 * the second finds out a link further up.
 */
#include "services/recording/files/safe_files.hpp"
#include <algorithm>
#include <system_error>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

namespace {

fs::file_status own_status(const fs::path& path) {
    // A failed look counts as nothing there, so tests for a file, a folder or a link come out
    // false.
    std::error_code error;
    const fs::file_status status = fs::symlink_status(path, error);
    return error ? fs::file_status(fs::file_type::not_found) : status;
}

std::optional<fs::path> real_path(const fs::path& path) {
    std::error_code error;
    fs::path found = fs::canonical(path, error);
    if (error) return {};
    return found;
}

// The root must already be resolved; a path that can't be resolved lies nowhere.
bool lies_in(const fs::path& canonical_root, const fs::path& path) {
    const auto own = real_path(path);
    return own && lies_within(*own, canonical_root);
}

// The listing tells what is a folder and what a link, so none of thousands is looked at by itself.
template <class Test>
std::vector<fs::path> session_dirs(const fs::path& root, Test is_wanted) {
    std::vector<fs::path> folders;
    std::error_code error, unreadable;
    if (is_link(root)) return folders;
    // An error while stepping on ends the loop, and what was found until then is still returned.
    for (fs::directory_iterator entry(root, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        if (name.ends_with(session_suffix) && is_wanted(name) && !entry->is_symlink(unreadable) &&
            entry->is_directory(unreadable))
            folders.push_back(entry->path());
    }
    // Directory iteration promises no order of its own.
    std::ranges::sort(folders);
    return folders;
}

// Goes depth first, so a folder that held nothing but empty folders is itself empty when its turn
// comes. Removing fails on a folder that still holds something, which is what spares the files.
// Links aren't entered.
void prune(const fs::path& folder) {
    std::error_code error, not_empty;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (fs::is_directory(own_status(entry->path()))) prune(entry->path());
    fs::remove(folder, not_empty);
}

}

bool is_link(const fs::path& path) { return fs::is_symlink(own_status(path)); }

bool directory_within_root(const fs::path& root, const fs::path& folder) {
    if (is_link(root) || !fs::is_directory(own_status(folder))) return false;
    const auto real_root = real_path(root);
    return real_root && lies_in(*real_root, folder);
}

bool is_plain_file(const fs::path& path) {
    const fs::file_status status = own_status(path);
    return fs::exists(status) && !fs::is_directory(status) && !fs::is_symlink(status);
}

bool file_within_directory(const fs::path& folder, const fs::path& file) {
    if (is_link(folder) || !is_plain_file(file)) return false;
    const auto real_folder = real_path(folder);
    return real_folder && lies_in(*real_folder, file);
}

bool may_write_in(const fs::path& folder, const fs::path& file) {
    // A link whose target is gone still exists to own_status, so it is refused and not taken for a
    // free name.
    return !is_link(folder) && (!fs::exists(own_status(file)) || file_within_directory(folder, file));
}

std::uintmax_t size_so_far(const fs::path& file) {
    std::error_code none;
    const std::uintmax_t size = fs::file_size(file, none);
    return none ? 0 : size;
}

bool is_usable_file(const fs::path& path) {
    std::error_code error;
    // On failure file_size gives the largest number, which is above 0, so the error is looked at
    // after the call.
    return fs::is_regular_file(own_status(path)) && fs::file_size(path, error) > 0 && !error;
}

bool is_usable_folder(const fs::path& path) {
    std::error_code error;
    // is_empty answers false on failure too, hence the second look at the error.
    return fs::is_directory(own_status(path)) && !fs::is_empty(path, error) && !error;
}

void prune_empty_directories(const fs::path& root, const fs::path& folder) {
    if (directory_within_root(root, folder)) prune(folder);
}

bool is_recorder_session_dir(const fs::path& root, const fs::path& folder) {
    return folder.filename().string().ends_with(session_suffix) && directory_within_root(root, folder);
}

std::vector<fs::path> list_recorder_session_dirs(const fs::path& root) {
    return session_dirs(root, [](std::string_view) { return true; });
}

std::optional<std::int64_t> game_of_recording(const fs::path& folder) {
    constexpr std::string_view prefix = "game_";
    const std::string name = folder.filename().string();
    if (!name.starts_with(prefix)) return {};
    // "game_123_x" gives 123, from place 5 up to the underscore at 8. Without a second underscore
    // the length is huge, and substr stops at the end of the name.
    return parse_i64(std::string_view(name).substr(prefix.size(), name.find('_', prefix.size()) - prefix.size()));
}

std::vector<fs::path> recordings_of_game(const fs::path& root, std::int64_t game) {
    // A name without a number passes for whichever match is asked for, so the caller has to look
    // into the recording itself.
    return session_dirs(root, [&](std::string_view name) { return game_of_recording(name).value_or(game) == game; });
}

}
