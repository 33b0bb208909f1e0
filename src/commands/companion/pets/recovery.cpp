/*
 * Brings the package root back to a settled state after interrupted work. Work folders come first,
 * told apart by the prefix of their names: unfinished staging is deleted, and a rollback is
 * deleted or moved back, depending on whether its package is in place. Then the update transaction
 * file, if there is one, decides between keeping the candidate and going back to the previous
 * selection. That file is removed last, so a recovery that fails midway finds it again the next
 * time. Notes on what was done go back to the caller.
 */
#include "commands/companion/pets/recovery.hpp"
#include <fmt/format.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "commands/companion/pets/active_package.hpp"
#include "commands/companion/pets/package_files.hpp"
#include "commands/companion/pets/package_names.hpp"

namespace tarnivel::pets {

namespace {

using Notes = std::vector<std::string>;

// Gathers all names before anything is moved or deleted, because changing a directory while
// iterating over it leaves open which entries are still seen.
Result<std::vector<std::string>> folders_in(const fs::path& root) {
    std::error_code failed;
    std::vector<std::string> names;
    fs::directory_iterator entry(root, failed);
    if (failed) return fail(fmt::format("read companion pet transaction root {}", path_text(root)));
    for (const fs::directory_iterator end; entry != end; entry.increment(failed)) {
        std::error_code untold;
        // symlink_status does not follow links, so a link to a directory is not taken for a
        // folder. Plain files are passed over as well.
        const fs::file_type type = entry->symlink_status(untold).type();
        if (untold) return fail("read companion pet transaction artifact type");
        if (type == fs::file_type::directory) names.push_back(entry->path().filename().native());
    }
    // A failed increment is noticed only here; without this a listing cut short would pass as
    // complete.
    if (failed) return fail("read companion pet transaction artifact");
    return names;
}

// Names that fit neither prefix are passed over without a change or a note.
Result<> recover_installation(const fs::path& root, const std::string& name, Notes& notes) {
    const fs::path folder = root / name;
    if (parse_work_folder(installing_prefix, name)) {
        TRY(remove_path_if_exists(folder));
        notes.push_back(fmt::format("recovered_incomplete_staging_{}", name));
    } else if (const auto old = parse_work_folder(rollback_prefix, name)) {
        // With a rollback folder for the segment cat_2, an existing root/cat_2 means that the new
        // package arrived and the rollback can go. If root/cat_2 is missing, the rollback is moved
        // there.
        const fs::path package = root / old->segment;
        if (is_there(package)) {
            TRY(remove_path_if_exists(folder));
            notes.push_back(fmt::format("removed_committed_rollback_{}", name));
        } else {
            TRY(in(fmt::format("restore companion pet rollback {} to {}", path_text(folder), path_text(package)),
                   move_folder(folder, package)));
            notes.push_back(fmt::format("restored_interrupted_rollback_{}", old->segment));
        }
    }
    return {};
}

struct StartedUpdate {
    std::string candidate, previous;  // segments; without a previous one the companion wore its own figure
};

// Nothing where the file is damaged. Another version of the program may have its own, and is left to end it.
Result<std::optional<StartedUpdate>> read_started_update(std::string_view text) {
    const auto written = parse_json(text);
    const auto schema = written ? (*written)["schemaVersion"].as_text() : std::nullopt;
    if (!schema) return std::nullopt;
    if (*schema != update_schema) return fail("companion_pet_update_transaction_schema_invalid");
    StartedUpdate update{std::string(trim(text_of((*written)["candidatePackageSegment"]))),
                         std::string(trim(text_of((*written)["previousActivePackageSegment"])))};
    // Both segments become paths under the root, and the candidate's folder may be deleted, so an
    // unfit one makes the whole file count as damaged. Only the previous one may be empty.
    const bool is_whole = is_safe_pet_package_segment(update.candidate) &&
                          (update.previous.empty() || is_safe_pet_package_segment(update.previous));
    return is_whole ? std::optional(std::move(update)) : std::nullopt;
}

// An update has succeeded once the companion wears the new package.
Result<> recover_update(const fs::path& root, const StartedUpdate& update, std::uint64_t now_ms, Notes& notes) {
    const auto& [candidate, previous] = update;
    const std::string active = read_active_pet_segment(root).value_or("");
    if (active == candidate) {
        notes.push_back(fmt::format("recovered_committed_pet_update_{}", candidate));
        return {};
    }
    // A candidate that is worn has returned above, so the folder deleted here is not the active
    // one.
    if (is_there(root / candidate)) {
        TRY(remove_path_if_exists(root / candidate));
        notes.push_back(fmt::format("rolled_back_interrupted_pet_update_{}", candidate));
    }
    // An unchanged selection is not written again. The write can fail in two ways, by an error or
    // by an answer without success, and both keep the transaction file for another try.
    if (active != previous && TRY(write_active_pet_selection(previous, root, now_ms))["success"] != Json(true))
        return fail("companion_pet_update_previous_active_restore_failed");
    return {};
}

}

fs::path update_transaction_path(const fs::path& root) { return root / ".tarnivel-pet-update-transaction.json"; }

Result<Notes> recover_pet_package_root(const fs::path& root, std::uint64_t now_ms) {
    std::error_code failed;
    fs::create_directories(root, failed);
    if (failed) return fail(fmt::format("create companion pet transaction root {}", path_text(root)));
    Notes notes;
    for (const std::string& name : TRY(folders_in(root))) TRY(recover_installation(root, name, notes));

    const fs::path transaction = update_transaction_path(root);
    if (!fs::is_regular_file(transaction, failed)) return notes;
    const auto text = read_file(transaction);
    if (!text) return fail(fmt::format("read companion pet update transaction {}", path_text(transaction)));
    const auto update = TRY(read_started_update(*text));
    if (!update) {
        // It would else stand in the way of every later change.
        fs::rename(transaction, root / ".tarnivel-pet-update-transaction.damaged.json", failed);
        if (failed) return fail(fmt::format("remove companion pet update transaction {}", path_text(transaction)));
        notes.emplace_back("put_aside_damaged_pet_update_transaction");
        return notes;
    }
    TRY(recover_update(root, *update, now_ms, notes));
    // A file that is already gone gives false without an error and counts as removed.
    if (!fs::remove(transaction, failed) && failed)
        return fail(fmt::format("remove companion pet update transaction {}", path_text(transaction)));
    return notes;
}

}
