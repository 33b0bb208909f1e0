/*
 * Decides which folders may hold recordings, and prepares them. A path is first checked by its
 * text and name, then by what lies there. Preparing goes on to take the folder over, resolve its
 * real path, try out a file in it, shut other users out and put the marker in place. A missing
 * marker is written last, so a new folder that fails on the way isn't recognized as prepared.
 * Failures come back as codes.
 */
#include "services/recording/setup/recording_directories.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/data_folder.hpp"
#include "base/core/session_user.hpp"
#include "base/core/text.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/recording/files/safe_files.hpp"

namespace tarnivel::recording {

namespace {

// The marker is compared as a whole, line end included. With another name or text here, folders
// marked earlier would no longer be recognized.
constexpr std::string_view managed_name = "Tarnivel", marker_name = ".tarnivel-recordings-v1",
                           marker = "tarnivel-managed-recordings-v1\n";

// Covers both control ranges of Unicode and the delete character: U+0085 is one, while U+00E9, an
// accented letter, is not.
bool is_control(char32_t c) { return c < 0x20 || (c >= 0x7F && c <= 0x9F); }

bool is_plain_absolute_path(const fs::path& path) {
    const std::string text = path.string();
    return path.is_absolute() && is_utf8(text) && !text.contains("://") &&
           std::ranges::none_of(characters(text), is_control) &&
           std::ranges::none_of(path, [](const fs::path& part) { return part == "." || part == ".."; });
}

bool has_place_for_recordings(const fs::path& folder) {
    std::error_code error;
    return fs::is_directory(recordings_below(folder), error);
}

// By whatever path it was known then: a link above it may lead to a new disk now.
bool is_one_of_these(const fs::path& folder, const std::vector<fs::path>& known) {
    // Compares what the paths lead to, not their text. A known folder that is gone gives an error
    // and simply doesn't match.
    return std::ranges::any_of(known, [&](const fs::path& other) {
        std::error_code error;
        return fs::equivalent(other, folder, error);
    });
}

// A missing folder is created. One with a marker is accepted with its contents, as is one prepared
// before that still has its "data/raw"; any other must be empty.
Result<> take_over(const fs::path& folder, const std::vector<fs::path>& prepared) {
    std::error_code error;
    if (!fs::exists(folder, error)) {
        fs::create_directories(folder, error);
        if (error) return fail("recording_directory_create_failed");
    } else if (!has_recording_directory_marker(folder) &&
               !(has_place_for_recordings(folder) && is_one_of_these(folder, prepared))) {
        const bool empty = fs::is_empty(folder, error);
        // Looked at before `empty`, which is also false when the folder couldn't be read.
        if (error) return fail("recording_directory_unavailable");
        if (!empty) return fail("recording_directory_not_empty");
    }
    return {};
}

// What the disk makes of a file of the player's own. Some know neither owners nor rights.
struct UsualFile {
    std::optional<UserId> owner;
    bool is_private = false;
};
// Writes and removes a small file, and keeps what the disk reports about it as the measure for
// keep_others_out(). The process id in its name keeps two running programs from using the same
// file.
Result<UsualFile> prove_writable(const fs::path& folder) {
    const fs::path probe = folder / fmt::format(".write-probe-{}", own_process_id());
    if (!replace_file(probe, "probe", {.only_owner = true, .make_folders = false}))
        return fail("recording_directory_not_writable");
    std::error_code error;
    constexpr auto others = fs::perms::group_all | fs::perms::others_all;
    const UsualFile made{owner_of(probe), (fs::status(probe, error).permissions() & others) == fs::perms::none};
    if (!fs::remove(probe, error)) return fail("recording_directory_not_writable");
    return made;
}

// Another user could lead the program to any file of the player's from a folder that he has prepared, or may write in.
Result<> keep_others_out(const fs::path& folder, const UsualFile& usual) {
    for (const fs::path& part : {folder, folder / "data", recordings_below(folder), folder / marker_name}) {
        // A part whose owner can't be told is passed over. The probe's owner is accepted beside
        // the player, as some disks report one fixed owner for everything.
        const auto owner = owner_of(part);
        if (owner && owner != usual.owner && !is_player(*owner)) return fail("recording_directory_not_managed");
    }
    // Failing to close the folder counts only where the probe came out private. On a disk without
    // such rights it couldn't succeed, and the folder is still accepted.
    if (!make_private(folder) && usual.is_private) return fail("recording_directory_not_managed");
    return {};
}

Result<fs::path> close_and_mark(const fs::path& folder) {
    fs::path real = TRY(resolve_recording_directory(folder));
    // The probe runs first, because its result is what the owners and rights are measured by.
    TRY(keep_others_out(real, TRY(prove_writable(real))));
    if (!has_recording_directory_marker(real) &&
        !replace_file(real / marker_name, marker, {.only_owner = true, .make_folders = false}))
        return fail("recording_directory_marker_failed");
    return real;
}

}

Result<fs::path> managed_directory_for_parent(const fs::path& parent) {
    std::error_code error;
    const fs::file_status found = fs::status(parent, error);
    if (!is_plain_absolute_path(parent) || (fs::exists(found) && !fs::is_directory(found)))
        return fail("recording_directory_invalid");
    const fs::path real = fs::exists(found) ? fs::canonical(parent, error) : parent;
    // The look at a missing parent may leave an error behind, and a missing parent is allowed.
    // Only an existing one that can't be resolved fails here.
    if (error && fs::exists(found)) return fail("recording_directory_invalid");
    return real / managed_name;
}

Result<> check_managed_directory_name(const fs::path& folder) {
    if (!is_plain_absolute_path(folder) || folder == folder.root_path()) return fail("recording_directory_invalid");
    // A path that ends in a separator has an empty last part, so for "/media/Tarnivel/" the name
    // is taken from the part before it.
    const fs::path last = folder.has_filename() ? folder.filename() : folder.parent_path().filename();
    if (last != managed_name) return fail("recording_directory_not_managed");
    return {};
}

// A folder that doesn't exist passes, so this can be asked before it is created. Links above the
// folder aren't looked for here; resolve_recording_directory() follows those.
Result<> check_managed_directory_path(const fs::path& folder) {
    std::error_code error;
    const fs::file_status found = fs::status(folder, error);
    if (fs::exists(found) && !fs::is_directory(found)) return fail("recording_directory_invalid");
    TRY(check_managed_directory_name(folder));
    // With a separator behind it, a link would pass for the folder that it leads to.
    const fs::path itself = folder.has_filename() ? folder : folder.parent_path();
    for (const fs::path& part : {itself, folder / "data", recordings_below(folder), folder / marker_name})
        if (is_link(part)) return fail("recording_directory_not_managed");
    return {};
}

bool has_recording_directory_marker(const fs::path& folder) {
    return check_managed_directory_path(folder) && read_file(folder / marker_name, marker.size()) == marker;
}

Result<fs::path> resolve_recording_directory(const fs::path& folder) {
    TRY(check_managed_directory_path(folder));
    std::error_code error;
    if (!fs::exists(folder, error)) return folder;
    fs::path real = fs::canonical(folder, error);
    if (error) return fail("recording_directory_unavailable");
    // Checked again, since links higher up may have led to quite another place than the path
    // given.
    TRY(check_managed_directory_path(real));
    return real;
}

Result<fs::path> prepare_recording_directory(const fs::path& folder, const std::vector<fs::path>& prepared) {
    // Comes before take_over(), so that nothing is created at a path that is refused.
    TRY(check_managed_directory_path(folder));
    TRY(take_over(folder, prepared));
    return close_and_mark(folder);
}

Result<> mark_recording_directory_again(const fs::path& folder) {
    // Without "data/raw", as when the disk is unplugged, or with the marker in place, nothing is
    // done and that counts as success.
    if (has_place_for_recordings(folder) && !has_recording_directory_marker(folder)) TRY(close_and_mark(folder));
    return {};
}

}
