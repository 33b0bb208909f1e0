/*
 * Turns the path of a recording into an address under the overlay's host, and the id in such an
 * address back into a folder. A path is tried against the app data folders first, which are told
 * apart by their place in the list, then against the folders that the player chose, which are told
 * apart by a hash. Both tries go through path_in, which wants a file that exists and, with links
 * followed, lies below that folder's recordings.
 */
#include "services/recording/files/recording_addresses.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "services/recording/setup/recording_directories.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::recording {

namespace {

// The path from the folder on, which holds recordings in its "data/raw"; links followed.
std::optional<std::string> path_in(const fs::path& folder, const fs::path& path) {
    // One code for each call, since a call that succeeds clears its code and would hide the
    // other's failure.
    std::error_code no_root, no_file;
    const fs::path root = fs::canonical(recordings_below(folder), no_root);
    const fs::path file = fs::canonical(folder / path, no_file);  // an absolute path stays as it is
    if (no_root || no_file || !lies_within(file, root)) return {};
    return "data/raw/" + file.lexically_relative(root).generic_string();
}

std::string address_of(std::string_view root, std::string_view path) {
    return fmt::format("http://tarn-overlay.localhost/{}/{}", root, percent_encode_url_path(path));
}

// Hashes the resolved path, so two spellings of a folder share an id. recording_folder_by_id
// compares with the same hash; a change here makes addresses already given out lead nowhere.
std::string folder_id(const fs::path& folder) {
    std::error_code error;
    const fs::path real = fs::canonical(folder, error);
    return sha256_hex((error ? folder : real).string()).substr(0, 32);
}

std::optional<std::string> address_in_chosen_folder(const fs::path& file) {
    std::error_code error;
    // path_in would join a relative path to each folder in turn, so it is refused here, as is a
    // link.
    if (!file.is_absolute() || !fs::is_regular_file(fs::symlink_status(file, error))) return {};
    for (const fs::path& folder : recording_managed_directories())
        if (const auto found = path_in(folder, file); found && is_safe_recording_relative_path(*found))
            return address_of("recording-managed/" + folder_id(folder), *found);
    return {};
}

}

std::optional<std::string> overlay_url_for_recording_path(std::string_view path) {
    const std::string_view wanted = trim(path);
    if (wanted.empty()) return {};
    std::size_t number = 0;
    for (const fs::path& folder : settings::app_data_dir_candidates()) {
        if (const auto found = path_in(folder, wanted))
            return address_of(number ? fmt::format("recording-root/{}", number) : "recording", *found);
        // Folders that don't match count too: a file in the first gets "recording", one in the
        // third "recording-root/2".
        ++number;
    }
    return address_in_chosen_folder(wanted);
}

std::optional<fs::path> recording_folder_by_id(std::string_view id) {
    for (const fs::path& folder : recording_managed_directories())
        if (folder_id(folder) == id) return folder;
    return {};
}

std::string percent_encode_url_path(std::string_view text) {
    std::string encoded;
    for (const char c : text) {
        const bool plain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
                           is_ascii_digit(static_cast<unsigned char>(c)) || std::string_view("-./:_~").contains(c);
        // The cast keeps bytes from 0x80 on positive: "é" in UTF-8 becomes %C3%A9, and a space
        // %20.
        encoded += plain ? std::string(1, c) : fmt::format("%{:02X}", static_cast<unsigned char>(c));
    }
    return encoded;
}

bool is_safe_recording_relative_path(std::string_view path) {
    // The length is given because the text holds a null character, which would otherwise end it.
    if (!path.starts_with("data/raw/") || path.find_first_of(std::string_view("\\:\0", 3)) != path.npos) return false;
    if (std::ranges::any_of(split(path, '/'), [](std::string_view part) { return one_of(part, {"", ".", ".."}); }))
        return false;
    return one_of(ascii_lower(fs::path(path).extension().string()),
                  {".mp4", ".png", ".jpg", ".webm", ".jpeg", ".webp"});
}

}
