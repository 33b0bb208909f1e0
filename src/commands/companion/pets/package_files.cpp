/*
 * Moves, removes, writes and locates package folders, and turns failures of the file system into
 * results. The functions share no state.
 */
#include "commands/companion/pets/package_files.hpp"
#include <fmt/format.h>
#include "base/core/atomic_file.hpp"
#include "commands/companion/pets/package_names.hpp"

namespace tarnivel::pets {

namespace {

Result<fs::path> canonical_path(const fs::path& path, std::string_view label) {
    std::error_code error;
    fs::path found = fs::canonical(path, error);
    if (error) return fail(fmt::format("canonicalize companion pet {} {}", label, path_text(path)));
    return found;
}

}

Result<> remove_path_if_exists(const fs::path& path) {
    std::error_code error;
    // A missing path is no error. A link is removed itself, and what it leads to stays.
    fs::remove_all(path, error);
    if (error) return fail(fmt::format("remove {}", path_text(path)));
    return {};
}

Result<> move_folder(const fs::path& from, const fs::path& to) {
    std::error_code error;
    // Both must lie on one file system, or the rename fails.
    fs::rename(from, to, error);
    if (error) return fail(error.message());
    // A failure here comes after the rename, with the folder already in its new place.
    return flush_to_disk(to.parent_path());
}

bool is_there(const fs::path& path) {
    std::error_code error;
    // Links aren't followed, so one that leads nowhere still counts as there. A path whose status
    // can't be read counts as absent.
    return fs::exists(fs::symlink_status(path, error));
}

Result<> write_json_document(const fs::path& path, const Json& document, std::string_view label) {
    return in(fmt::format("write {} {}", label, path_text(path)), replace_json(path, document));
}

Result<bool> lies_in_root(const fs::path& folder, const fs::path& root, std::string_view label) {
    // Both must exist: a missing folder gives an error, not false.
    const fs::path whole_root = TRY(canonical_path(root, "install root"));
    return lies_within(TRY(canonical_path(folder, label)), whole_root);
}

}
