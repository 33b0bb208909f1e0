/*
 * Unpacks a component archive into a folder named after its version, holds its files against the
 * signed manifest and makes active.json name that version. install_component_version either
 * verifies a folder that is already there or fills a staging folder and renames it; only then does
 * activate() write the pointer and prune the folders it no longer names.
 * roll_back_failed_component turns the pointer back to the previous version. Since the pointer
 * changes last, an interrupted installation leaves the old version active.
 */
#include "services/updates/component_updater/installation.hpp"
#include <algorithm>
#include <limits>
#include <map>
#include <system_error>
#include <utility>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "base/core/versions.hpp"
#include "base/core/zip.hpp"
#include "platform/system/process_snapshot.hpp"

namespace tarnivel::updates {

namespace {

// Counts every entry of the ZIP, folders too, and is tested before anything is unpacked.
constexpr std::size_t most_entries = 40'000;
constexpr std::uint64_t disk_margin = 256ull << 20;
// 15 minutes, or 900,000 ms, from the time of installation that the pointer records.
constexpr std::uint64_t trial_ms = 15 * 60 * 1000;

// What the signature covers, by path; a file is taken out once it was seen.
using Inventory = std::map<std::string, const ComponentFile*, std::less<>>;

// The values point into the manifest, which must outlive the inventory. Of two equal paths the
// first is kept.
Inventory signed_inventory(const ComponentManifest& manifest) {
    Inventory inventory;
    for (const ComponentFile& file : manifest.payload.files) inventory.emplace(file.path, &file);
    return inventory;
}

// Because the entry is erased, a second file under the same path is refused as unsigned, and what
// remains at the end is what was missing. The returned pointer stays valid, as it leads to the
// manifest and not into the map.
const ComponentFile* take(Inventory& inventory, std::string_view path) {
    const auto found = inventory.find(path);
    if (found == inventory.end()) return nullptr;
    const ComponentFile* file = found->second;
    inventory.erase(found);
    return file;
}

Result<> checked(std::string_view context, const std::error_code& error) {
    if (error) return std::unexpected(Error(error.message()).in(std::string(context)));
    return {};
}

Result<> create_folders(std::string_view context, const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    return checked(context, error);
}

std::string attempt_name(const Clock& clock) { return fmt::format("{}-{}", own_process_id(), clock.unix_ms()); }

Result<> extract_file(const ZipReader& archive, std::size_t entry, const ComponentFile& file, const fs::path& target) {
    // The ZIP's own folder entries are skipped by the caller, so each file makes the folders it
    // needs.
    TRY(create_folders("create component file parent", target.parent_path()));
    FileWriter output = TRY(in("create component file", FileWriter::create(target)));
    Hasher hasher(Digest::sha256);
    std::uint64_t written = 0;
    // Kept apart because a failed write makes the reading fail as well; without it a full disk
    // would be reported as a ZIP that cannot be read.
    Result<> output_state;
    const Result<> read = archive.read(entry, [&](std::string_view piece) -> Result<> {
        output_state = in("write component file", output.write(piece));
        hasher.add(piece);
        written += piece.size();
        return output_state;
    });
    TRY(output_state);
    TRY(in("read component ZIP file", read));
    TRY(in("sync component file", output.flush_to_disk()));
    // The caller has compared only the size that the ZIP declares. This is about the bytes that
    // were really unpacked, so an entry that declares the right size and holds other content fails
    // here.
    if (written != file.size || !ascii_equal(to_hex(hasher.finish()), file.sha256))
        return fail("component extracted file verification failed");
    return {};
}

Result<> check_extracted(const fs::path& staging, const ComponentManifest& manifest) {
    // The marker comes out of the archive itself. Later steps know an installed version by it, so
    // it must agree with the manifest before the folder gets its final name.
    const auto marker = read_component_marker(staging / "component.json");
    if (!marker) return fail("component marker missing after extraction");
    if (marker->version != manifest.version || marker->tree_sha256 != manifest.payload.tree_sha256)
        return fail("component marker does not match signed manifest");
    for (const std::string& name : manifest.payload.required_files) {
        const auto path = safe_component_path(name);
        std::error_code error;
        // A name that is no acceptable path counts as missing, and so does one that leads to a
        // folder.
        if (!path || !fs::is_regular_file(staging / *path, error))
            return fail("component required file missing after extraction");
    }
    return {};
}

Result<> extract_component_archive(const fs::path& archive_path, const fs::path& staging,
                                   const ComponentManifest& manifest) {
    // Opened only to give a file that cannot be read an error of its own, apart from one that is
    // not a ZIP.
    TRY(in("open component archive", FileReader::open(archive_path)));
    const ZipReader archive = TRY(in("read component ZIP", ZipReader::open(archive_path)));
    const std::vector<ZipEntry>& entries = archive.entries();
    if (entries.size() > most_entries) return fail("component ZIP contains too many entries");

    Inventory missing_files = signed_inventory(manifest);
    // The signed size is a limit only up to largest_component; a manifest that names more does not
    // raise it.
    const std::uint64_t limit = std::min(manifest.payload.unpacked_size, largest_component);
    std::uint64_t total = 0;
    for (std::size_t i = 0; i < entries.size(); ++i) {
        if (entries[i].is_folder) continue;
        if (entries[i].is_link) return fail("component ZIP symlink entries are not allowed");
        // The slashes are made alike before the name is checked and looked up, so that "bin\a.dll"
        // is found as "bin/a.dll".
        const std::string name = replace_all(entries[i].name, "\\", "/");
        TRY(safe_component_path(name));
        const ComponentFile* file = take(missing_files, name);
        if (file == nullptr) return fail("component ZIP contains an unsigned file");
        // Compared before unpacking, so an entry of the wrong size costs no disk space.
        if (entries[i].size != file->size) return fail("component ZIP file size mismatch");
        // Tested by subtraction before adding, since a total that wrapped round would be small and
        // pass the limit below.
        if (file->size > std::numeric_limits<std::uint64_t>::max() - total)
            return fail("component unpacked size overflow");
        total += file->size;
        if (total > limit) return fail("component ZIP exceeds signed unpacked size");
        TRY(extract_file(archive, i, *file, staging / name));
    }
    // The loop catches what is too much, this what is too little. With signed files of 600 and 400
    // bytes and only the first in the ZIP, one entry remains and the total is 600, not 1000.
    if (!missing_files.empty() || total != manifest.payload.unpacked_size)
        return fail("component ZIP is missing signed files");
    TRY(check_extracted(staging, manifest));
    return make_executable(staging / component_executable);
}

Result<std::string> hash_component_file(const fs::path& path) {
    FileReader file = TRY(in("open component file for hashing", FileReader::open(path)));
    Hasher hasher(Digest::sha256);
    // Memory stays at 256 KiB however large the file is. A count of 0 is the end of the file and
    // ends the loop, while a read error leaves the function.
    std::string buffer(256 * 1024, '\0');
    while (const std::size_t count =
               TRY(in("read component file for hashing", file.read(buffer.data(), buffer.size()))))
        hasher.add({buffer.data(), count});
    return to_hex(hasher.finish());
}

// One file of an installed version against the signed inventory; returns its size.
Result<std::uint64_t> verify_file(const fs::path& version_folder, const fs::directory_entry& entry,
                                  Inventory& missing_files) {
    // The inventory holds paths relative to the version folder with forward slashes, so the path
    // on disk is brought to that form first.
    const std::string relative = replace_all(entry.path().lexically_relative(version_folder).string(), "\\", "/");
    TRY(safe_component_path(relative));
    const ComponentFile* file = take(missing_files, relative);
    if (file == nullptr) return fail("component version contains an unsigned file");
    std::error_code error;
    const std::uint64_t size = entry.file_size(error);
    TRY(checked("inspect component entry " + entry.path().string(), error));
    // The size comes first because it is cheap; a file of the wrong length need not be hashed.
    if (size != file->size) return fail("component version file size mismatch");
    if (!ascii_equal(TRY(hash_component_file(entry.path())), file->sha256))
        return fail("component version file SHA-256 mismatch");
    return size;
}

Result<> verify_installed_version(const fs::path& version_folder, const ComponentManifest& manifest) {
    Inventory missing_files = signed_inventory(manifest);
    // Folders still to be read wait here, so the walk needs no recursion, and each one is
    // inspected again when its turn comes.
    std::vector<fs::path> folders{version_folder};
    std::uint64_t total = 0;
    while (!folders.empty()) {
        const fs::path folder = std::move(folders.back());
        folders.pop_back();
        std::error_code error;
        // symlink_status does not follow links, so a link to a folder is not taken for a folder
        // and fails the next check. The entries below are inspected in the same way.
        const fs::file_status status = fs::symlink_status(folder, error);
        TRY(checked("inspect component directory " + folder.string(), error));
        if (!fs::is_directory(status)) return fail("component version contains an unsafe directory");

        fs::directory_iterator entry(folder, error);
        TRY(checked("read component version directory", error));
        while (entry != fs::directory_iterator()) {
            const fs::file_status kind = entry->symlink_status(error);
            TRY(checked("inspect component entry " + entry->path().string(), error));
            if (fs::is_directory(kind))
                folders.push_back(entry->path());
            else if (!fs::is_regular_file(kind))
                return fail("component version contains a link or reparse point");
            else
                total += TRY(verify_file(version_folder, *entry, missing_files));
            // After an error the iterator equals the end. Without the check that follows, a folder
            // that could be read only in part would pass for one read to its end.
            entry.increment(error);
            TRY(checked("read component version entry", error));
        }
    }
    // Unsigned files have failed on the way; a signed file that was deleted shows only here.
    if (!missing_files.empty() || total != manifest.payload.unpacked_size)
        return fail("component version does not match the signed file inventory");
    return {};
}

// A version folder is not written to again: the same version is either identical or refused. The
// marker is compared first, as that is quick, and then every file is hashed, because a matching
// marker says nothing of files that were changed or deleted later.
Result<> check_existing_version(const fs::path& version_folder, const ComponentManifest& manifest) {
    const auto marker = read_component_marker(version_folder / "component.json");
    if (!marker) return fail("existing component version is incomplete");
    if (marker->version != manifest.version || !ascii_equal(marker->tree_sha256, manifest.payload.tree_sha256))
        return fail("immutable component version already exists with different content");
    return in("verify existing immutable component version", verify_installed_version(version_folder, manifest));
}

Result<> unpack_new_version(const fs::path& versions, const fs::path& archive, const ComponentManifest& manifest,
                            const Clock& clock) {
    // Inside the versions folder, so that the rename below stays on one volume and the finished
    // version appears in one step.
    const fs::path staging = versions / fmt::format(".staging-{}-{}", manifest.version, attempt_name(clock));
    std::error_code error;
    fs::remove_all(staging, error);
    TRY(checked("clear stale component staging directory", error));
    TRY(create_folders("create component staging directory", staging));
    if (Result<> extracted = extract_component_archive(archive, staging, manifest); !extracted) {
        // A failure to clean up is ignored in favour of the error that stopped the unpacking; what
        // stays behind goes at the next prune.
        fs::remove_all(staging, error);
        return extracted;
    }
    // The target did not exist when the caller looked. If the rename fails, the staging folder
    // remains until a later installation prunes it.
    fs::rename(staging, versions / manifest.version, error);
    TRY(checked("activate immutable component directory", error));
    return in("keep component version", flush_to_disk(versions));  // before the pointer names it
}

// Staging folders that an interrupted installation left behind go as well.
void prune_component_versions(const fs::path& component_root, const ActiveComponentState& state) {
    // Paths are compared as they are spelled, so resolve_installed_component_dir has to build its
    // result on the same root, or a version in use would not be found among those kept. A
    // reference that does not resolve keeps nothing.
    std::vector<fs::path> kept;
    for (const auto* reference : {&state.current, &state.previous, &state.failed}) {
        if (!*reference) continue;
        if (auto folder = resolve_installed_component_dir(component_root, **reference)) kept.push_back(*folder);
    }
    std::error_code error;
    // Collected first and deleted afterwards, because a directory iterator does not promise what
    // it shows when entries vanish during the walk.
    std::vector<fs::path> unused;
    for (fs::directory_iterator entry(component_root / "versions", error), end; !error && entry != end;
         entry.increment(error)) {
        // An error code of its own, so that one entry which cannot be inspected is passed over and
        // does not end the loop.
        std::error_code unknown;
        if (fs::is_directory(entry->symlink_status(unknown)) && std::ranges::find(kept, entry->path()) == kept.end())
            unused.push_back(entry->path());
    }
    // Failures are ignored: the new version is already active, and a folder that cannot be removed
    // now is tried again after the next installation.
    for (const fs::path& folder : unused) fs::remove_all(folder, error);
}

Result<> activate(const fs::path& component_root, const ComponentManifest& manifest, const Clock& clock) {
    // A pointer that is absent or cannot be read counts as empty, so the installation goes on
    // without a previous version.
    ActiveComponentState state = read_active_component_state(component_root).value_or(ActiveComponentState{});
    InstalledComponentRef installed{.version = manifest.version,
                                    .tree_sha256 = manifest.payload.tree_sha256,
                                    .relative_dir = "versions/" + manifest.version,
                                    .installed_at_ms = clock.unix_ms_u64()};
    // Installing the current version again must not make it its own predecessor, or there would be
    // nothing to go back to. With 1.2.0 current and 1.1.0 previous, installing 1.3.0 makes 1.2.0
    // previous, while installing 1.2.0 again leaves 1.1.0.
    if (!state.current || state.current->relative_dir != installed.relative_dir) state.previous = state.current;
    state.current = std::move(installed);
    state.failed.reset();
    // Before the pruning: if the pointer cannot be written, the folders that the old one names
    // must still be there.
    TRY(write_active_state(component_root, state, clock));
    prune_component_versions(component_root, state);
    return {};
}

}

Result<> check_component_disk_space(const ComponentManifest& manifest, std::optional<std::uint64_t> free_bytes) {
    if (!free_bytes) return fail("component disk availability could not be determined");
    const std::uint64_t archive = manifest.archive.size, unpacked = manifest.payload.unpacked_size;
    // Leaves room for the margin, so that none of the sums below can wrap round.
    constexpr std::uint64_t most = std::numeric_limits<std::uint64_t>::max() - disk_margin;
    if (archive > most || unpacked > most - archive) return fail("component disk requirement overflow");
    // The archive and its unpacked files lie on the disk together during an installation. For 100
    // MiB packed and 300 MiB unpacked, 656 MiB must be free.
    if (*free_bytes < archive + unpacked + disk_margin)
        return fail("insufficient disk space for component staging and rollback");
    return {};
}

Result<ComponentInstallResult> install_component_version(const fs::path& component_root, const fs::path& archive,
                                                         const ComponentManifest& manifest, const Clock& clock) {
    const fs::path versions = component_root / "versions";
    TRY(create_folders("create component versions directory", versions));
    // Semantic versions hold letters, digits, "-", "." and "+" alone, so the name stays in its folder.
    if (!SemanticVersion::parse(manifest.version)) return fail("component version is not valid SemVer");
    const fs::path folder = versions / manifest.version;
    std::error_code error;
    // A folder that is already there is verified and then activated like a new one, which
    // completes an installation that was interrupted between the rename and the pointer.
    TRY(fs::exists(folder, error) ? check_existing_version(folder, manifest)
                                  : unpack_new_version(versions, archive, manifest, clock));
    TRY(activate(component_root, manifest, clock));
    return ComponentInstallResult{manifest.version, manifest.notes, manifest.archive.size};
}

Result<> write_active_state(const fs::path& component_root, const ActiveComponentState& state, const Clock& clock) {
    TRY(create_folders("create component root", component_root));
    const fs::path pointer = component_root / "active.json";
    // In the same folder as the pointer, so that the rename replaces it in one step and a reader
    // finds the old text or the new one.
    const fs::path temporary = component_root / fmt::format(".active-{}.tmp", attempt_name(clock));
    FileWriter file = TRY(in("create component active temp", FileWriter::create(temporary)));
    TRY(in("write component active temp", file.write(active_component_text(state))));
    // On disk before the rename, as otherwise a crash could leave the pointer's name on a file
    // without its text.
    TRY(in("write component active temp", file.flush_to_disk()));

    std::error_code error;
    const bool replaces = fs::exists(pointer, error);
    fs::rename(temporary, pointer, error);
    if (error && replaces) {
        // Read before the removal, which overwrites error.
        const std::string cause = error.message();
        fs::remove(temporary, error);
        return fail("replace component pointer: " + cause);
    }
    TRY(checked("activate component pointer", error));
    (void)flush_to_disk(
        component_root);  // the pointer itself is in place; a crash could at worst bring the old one back
    return {};
}

bool roll_back_failed_component(const fs::path& component_root, const fs::path& executable, RollBack when,
                                const Clock& clock) {
    auto state = read_active_component_state(component_root);
    if (!state || !state->current) return false;
    const std::uint64_t now = clock.unix_ms_u64(), installed = state->current->installed_at_ms;
    // The comparison with installed guards the unsigned subtraction: a clock that was set back
    // counts as still on trial. A failure at exactly 15 minutes is rolled back too, one a
    // millisecond later is not.
    if (when == RollBack::during_trial && now > installed && now - installed > trial_ms) return false;
    const auto folder = resolve_installed_component_dir(component_root, *state->current);
    // Only a failure of the version that is current now counts; one that was reported for a
    // version replaced since then changes nothing.
    if (!folder || *folder / component_executable != executable) return false;
    // Read from the inside out: previous is emptied, its old value becomes current, and the old
    // current becomes failed. From 1.3.0 with 1.2.0 before it, this gives 1.2.0 current, no
    // previous and 1.3.0 failed. Without a previous version, no component is current afterwards.
    state->failed = std::exchange(state->current, std::exchange(state->previous, std::nullopt));
    // True only once the new state is written; after a failed write the caller must not count on
    // the older version being active.
    return write_active_state(component_root, *state, clock).has_value();
}

}
