/*
 * Uninstalls a package by moving its folder to an archive name within the same root, and restores
 * it by moving that folder back. Both operations read a segment and a confirmation phrase from the
 * payload, answer a refusal with a reason, and return an error when the move fails. One constant
 * for each operation holds what differs in the answers, so both build them with the same helpers.
 * Uninstalling gives up the active selection before the move and tries to set it again if the move
 * fails; restoring leaves the selection alone.
 */
#include "commands/companion/pets/removal.hpp"
#include <fmt/format.h>
#include "base/core/json_fields.hpp"
#include "commands/companion/pets/active_package.hpp"
#include "commands/companion/pets/installed_packages.hpp"
#include "commands/companion/pets/local_record.hpp"
#include "commands/companion/pets/package_files.hpp"
#include "commands/companion/pets/package_names.hpp"
#include "commands/companion/pets/payloads.hpp"

namespace tarnivel::pets {

namespace {

// segment_key serves twice: the payload is read with it, and the answer carries the segment under
// it. code is the prefix of the refusal reasons, as in restore_target_exists.
struct Kind {
    std::string_view schema, source, code, segment_key;
};
constexpr Kind uninstalling{"tarnivel_pet_package_uninstall_result_v1", "native_uninstall_archive", "uninstall",
                            "packageSegment"};
constexpr Kind restoring{"tarnivel_pet_package_restore_result_v1", "native_uninstall_archive_restore", "restore",
                         "archiveSegment"};

Json removal_answer(const Kind& kind, bool success, std::string_view segment, std::vector<std::string> warnings) {
    return local_change(Json::object({{"success", success},
                                      {"schemaVersion", kind.schema},
                                      {"source", kind.source},
                                      {kind.segment_key, segment},
                                      {"warnings", std::move(warnings)}}));
}

// The segment stays empty when the payload could not be read, since none is known then.
Json refuse_removal(const Kind& kind, std::string_view reason, std::string_view segment = {},
                    std::vector<std::string> warnings = {}) {
    Json answer = removal_answer(kind, false, segment, std::move(warnings));
    answer.set("reason", fmt::format("{}_{}", kind.code, reason));
    answer.set("archiveOnly", kind.code == uninstalling.code);
    return answer;
}

// A package without a name is called otherwise here than when it comes back. So is one that can't be read any more.
std::string uninstall_phrase(const Json& package) {
    // Only name and version go into the phrase. An empty package has neither, so the replacement
    // name is set before the phrase is built.
    Json named = Json::object({{"name", package["name"]}, {"version", package["version"]}});
    if (text_of(named["name"]).empty()) named.set("name", "Installed pet");
    return confirmation_phrase("卸载", named);
}

}

Result<Json> uninstall_pet_package(const Json& payload, const fs::path& root, std::uint64_t now_ms) {
    const auto asked = NamedPackage::read(payload, uninstalling.segment_key);
    if (!asked) return refuse_removal(uninstalling, "payload_invalid");
    const std::string& segment = asked->segment;
    const auto refuse = [&](std::string_view reason, std::vector<std::string> warnings = {}) {
        return refuse_removal(uninstalling, reason, segment, std::move(warnings));
    };
    if (!is_safe_pet_package_segment(segment)) return refuse("package_segment_unsafe");
    const fs::path folder = root / segment;
    const auto package = read_installed_pet_package(segment, folder);
    // Stands in for a package that can't be read, so that the phrase and the answer below need no
    // second path.
    const Json unknown;
    const Json& known = package ? *package : unknown;
    const std::string phrase = uninstall_phrase(known);
    // Worked out before the read error is looked at, because a damaged folder is let through only
    // with the right phrase. With a wrong one, a damaged package gives package_unavailable and a
    // readable one confirmation_phrase_mismatch.
    const bool is_confirmed = asked->confirmation_phrase == phrase;
    // A damaged one has to go, too, for who means just that.
    if (!package && !(is_confirmed && is_there(folder))) return refuse("package_unavailable", {package.error().text()});
    if (!is_confirmed) return refuse("confirmation_phrase_mismatch");
    if (!TRY(lies_in_root(folder, root, "package"))) return refuse("package_outside_root");

    // The segment is part of the archive name, and restoring gets it back from there with
    // parse_work_folder.
    const std::string archive_name = work_folder_name(removed_prefix, segment, now_ms);
    const fs::path archive = root / archive_name;
    // Checked while nothing has changed yet, so this refusal leaves both the folder and the
    // selection as they were.
    if (is_there(archive)) return refuse("archive_target_exists");
    // Put off first: at no moment does the companion wear what isn't there.
    const auto put_off = clear_selection_of(segment, root);
    if (!put_off) return refuse("active_selection_clear_failed", {"uninstall_archive_rolled_back"});
    if (const auto moved = move_folder(folder, archive); !moved) {
        // Only a package that was worn before is put on again. The result is dropped because the
        // failed move is the error to report.
        if (*put_off) static_cast<void>(write_active_pet_selection(segment, root, now_ms));
        return fail(fmt::format("archive companion pet package {} to {}", path_text(folder), path_text(archive)));
    }

    Json answer = removal_answer(uninstalling, true, segment, {});
    for (const char* same : {"id", "name", "version"}) answer.set(same, known[same]);
    answer.set("installDirectory", install_directory(segment));
    answer.set("localInstallDirectory", path_text(folder));
    answer.set("archivedDirectory", install_directory(archive_name));
    answer.set("localArchivedDirectory", path_text(archive));
    answer.set("archiveOnly", true);
    answer.set("removedFromInstalledList", true);
    answer.set("activeSelectionWasTarget", *put_off);
    answer.set("activeSelectionCleared", *put_off);
    answer.set("confirmationPhrase", phrase);
    return answer;
}

Result<Json> restore_pet_package(const Json& payload, const fs::path& root) {
    const auto asked = NamedPackage::read(payload, restoring.segment_key);
    if (!asked) return refuse_removal(restoring, "payload_invalid");
    const std::string& archive_name = asked->segment;
    const auto refuse = [&](std::string_view reason, std::vector<std::string> warnings = {}) {
        return refuse_removal(restoring, reason, archive_name, std::move(warnings));
    };
    // The place to restore to comes out of the archive name, so the payload has no separate field
    // for it.
    const auto parsed = parse_work_folder(removed_prefix, archive_name);
    if (!parsed) return refuse("archive_segment_invalid");
    const fs::path archive = root / archive_name, folder = root / parsed->segment;
    const auto package = read_archived_pet_package(archive_name, archive);
    if (!package) return refuse("archive_unavailable", {package.error().text()});
    const std::string phrase = confirmation_phrase("恢复", *package);
    if (asked->confirmation_phrase != phrase) return refuse("confirmation_phrase_mismatch");
    if (!TRY(lies_in_root(archive, root, "archive"))) return refuse("archive_outside_root");
    // A package installed under the same segment in the meantime is not replaced; it has to be
    // moved away first.
    if (is_there(folder)) return refuse("target_exists");
    TRY(in(fmt::format("restore companion pet package {} to {}", path_text(archive), path_text(folder)),
           move_folder(archive, folder)));

    // The folder is back in place by now, so a failure to read it becomes a warning and the answer
    // still reports success.
    auto restored = read_installed_pet_package(parsed->segment, folder);
    std::vector<std::string> warnings;
    if (!restored) warnings.push_back(restored.error().text());
    Json answer = removal_answer(restoring, true, archive_name, std::move(warnings));
    answer.set("packageSegment", parsed->segment);
    // These come from the reading before the move, so the archive paths tell where the package
    // was, not where it is.
    for (const char* same : {"id", "name", "version", "archivedDirectory", "localArchivedDirectory"})
        answer.set(same, (*package)[same]);
    answer.set("installDirectory", (*package)["restoreDirectory"]);
    answer.set("localInstallDirectory", path_text(folder));
    answer.set("restoredFromArchive", true);
    // Nothing here writes the selection: a package that was worn when it was uninstalled has to be
    // chosen again.
    answer.set("activeSelectionUnchanged", true);
    answer.set("confirmationPhrase", phrase);
    answer.set("package", restored ? std::move(*restored) : Json());
    return answer;
}

}
