/*
 * Installs a newer version of a companion package beside the old one, under a segment of its own,
 * and puts it on if asked to. Update::run checks the payload, objection compares the candidate
 * with the installed source, and replace_by does the work. A transaction file is written before
 * the installation and again after each stage, so that recover_pet_package_root can settle an
 * update that did not reach its end. Segments and warnings are kept as fields, from which refusals
 * and successes alike fill their answers.
 */
#include "commands/companion/pets/update.hpp"
#include <fmt/format.h>
#include "base/core/json_fields.hpp"
#include "commands/companion/pets/active_package.hpp"
#include "commands/companion/pets/installation.hpp"
#include "commands/companion/pets/installed_packages.hpp"
#include "commands/companion/pets/package_files.hpp"
#include "commands/companion/pets/package_names.hpp"
#include "commands/companion/pets/recovery.hpp"

namespace tarnivel::pets {

namespace {

Json update_result(bool success) {
    return Json::object({{"success", success},
                         {"schemaVersion", update_schema},
                         {"localOnly", true},
                         {"noUpload", true},
                         {"requiresUserConfirmation", true},
                         {"updateScope", "companion_pet_resource_only"},
                         {"appUpdaterUnchanged", true},
                         {"requiredFlag", installing_switch}});
}

// Serves a single run: the fields fill up on the way, and a refusal shows what was known by then.
class Update {
public:
    // The recovery notes become the first warnings, so they show up in the answer whether the
    // update succeeds or is refused.
    Update(const fs::path& root, std::uint64_t now_ms, std::vector<std::string> notes)
        : root_(root), now_ms_(now_ms), warnings_(std::move(notes)) {}

    Result<Json> run(const Json& payload) {
        const auto read = UpdatePayload::read(payload);
        if (!read) return refuse("payload_invalid");
        // Set before the checks, so that their refusals can name the source. The candidate stays
        // empty until its package has passed validation.
        source_ = read->source_segment;
        if (read->schema_version != "tarnivel_pet_package_update_payload_v1")
            return refuse("payload_schema_version_invalid");
        if (!is_safe_pet_package_segment(source_)) return refuse("source_package_segment_unsafe");
        const auto package = validate_pet_install_payload(read->package);
        if (!package) return refuse("install_payload_invalid", package.error());
        candidate_ = package->segment;
        if (const std::string_view reason = objection(*package, read->confirmation_phrase); !reason.empty())
            return refuse(reason);
        return replace_by(*package, read->activate);
    }

private:
    Json refuse(std::string_view reason, std::vector<std::string> errors = {}, bool rolled_back = false) {
        const std::string code = fmt::format("update_{}", reason);
        // With no details given, the code itself becomes the one entry, so a refusal does not go
        // out with an empty list of errors.
        if (errors.empty()) errors.push_back(code);
        Json answer = update_result(false);
        answer.set("source", "native_pet_resource_update_transaction");
        answer.set("reason", code);
        answer.set("errors", std::move(errors));
        answer.set("warnings", warnings_);
        answer.set("sourcePackageSegment", source_);
        answer.set("candidatePackageSegment", candidate_);
        answer.set("rolledBack", rolled_back);
        answer.set("noRecommendationMutation", true);
        answer.set("noPaymentMutation", true);
        return answer;
    }

    // Why this package isn't a newer version of the installed one; empty when it is.
    std::string_view objection(const CheckedPackage& package, std::string_view confirmation) {
        // Old and new stand side by side in the root, so they need different segments.
        if (candidate_ == source_) return "same_version_not_allowed";
        const auto installed = read_installed_pet_package(source_, root_ / source_);
        if (!installed) {
            warnings_.push_back(installed.error().text());
            return "source_package_unavailable";
        }
        if ((*installed)["disabled"] == Json(true)) return "source_package_disabled";
        // Both ids are compared in their segment form, so a difference that this form drops does
        // not count.
        if (package_segment_part(text_of((*installed)["id"]), "pet") != package_segment_part(package.id, "pet"))
            return "package_id_mismatch";
        const std::string_view version = text_of((*installed)["version"]);
        // An equal version is refused like an older one: 1.2.0 does not replace 1.2.0.
        if (!(compare_package_versions(package.version, version) > 0)) return "candidate_version_not_newer";
        if (is_there(root_ / candidate_)) return "candidate_already_installed";
        // The old version comes from the disk and the new one from the payload. For Mimi going
        // from 1.0.0 to 1.1.0 the phrase is "更新 Mimi 1.0.0 -> 1.1.0", and it has to match exactly.
        const bool confirmed =
            confirmation == fmt::format("更新 {} {} -> {}", package.display_name, version, package.version);
        return confirmed ? "" : "confirmation_phrase_mismatch";
    }

    // Each call writes the same path anew. Recovery goes by the schema, the candidate and the
    // previous active segment, not by the state, so those three have to be right from the first
    // note on.
    Result<> note(std::string_view state) const {
        return write_json_document(update_transaction_path(root_),
                                   Json::object({{"schemaVersion", update_schema},
                                                 {"source", "native_pet_resource_update_transaction"},
                                                 {"state", state},
                                                 {"updatedAtMs", now_ms_},
                                                 {"sourcePackageSegment", source_},
                                                 {"candidatePackageSegment", candidate_},
                                                 {"previousActivePackageSegment", previous_},
                                                 {"localOnly", true},
                                                 {"noUpload", true}}),
                                   "companion pet update transaction");
    }

    // What fails in between leaves the note of it to the next change, which takes the update back.
    Result<Json> replace_by(const CheckedPackage& package, bool activate) {
        // Has to be read before anything is switched, since both take_back and recovery return to
        // it. Empty means that no package was selected.
        previous_ = read_active_pet_segment(root_).value_or("");
        // Written before the installation, so that recovery knows the candidate's name before its
        // folder can appear.
        TRY(note("validated"));
        const Json installed = TRY(install_pet_package(package, root_, now_ms_));
        TRY(note("candidate_committed"));
        if (activate) {
            const auto worn = write_active_pet_selection(candidate_, root_, now_ms_);
            // An error and an answer without success count alike. By now the candidate is
            // installed, so a plain refusal would leave it behind.
            if (!worn || (*worn)["success"] != Json(true)) return take_back();
            TRY(note("active_switched"));
        }
        std::error_code failed;
        // Only this ends the update. If the file stayed after an update without activation, the
        // next recovery would find the candidate not worn and delete it.
        if (!fs::remove(update_transaction_path(root_), failed) && failed)
            return fail("remove completed companion pet update transaction");
        return success(installed, activate);
    }

    // Goes on after a failed step and gathers warnings, so that trouble with the folder does not
    // keep the selection from being restored.
    Json take_back() {
        if (const auto removed = remove_path_if_exists(root_ / candidate_); !removed)
            warnings_.push_back(fmt::format("update_candidate_rollback_remove_failed_{}", removed.error().message()));
        if (const auto restored = write_active_pet_selection(previous_, root_, now_ms_); !restored)
            warnings_.push_back(fmt::format("update_active_rollback_failed_{}", restored.error().message()));
        // Judged by the disk, not by the result of the removal. While the candidate's folder is
        // still there the transaction file stays, and the next recovery tries again.
        const bool rolled_back = !is_there(root_ / candidate_);
        std::error_code failed;
        if (rolled_back) fs::remove(update_transaction_path(root_), failed);
        return refuse("activation_failed", {}, rolled_back);
    }

    Json success(const Json& installed, bool activated) const {
        Json answer = update_result(true);
        answer.set("source", "native_pet_resource_update_transaction");
        answer.set("updatedAtMs", now_ms_);
        answer.set("sourcePackageSegment", source_);
        answer.set("candidatePackageSegment", candidate_);
        answer.set("previousActivePackageSegment", previous_);
        // The update leaves the source's folder in place, so the old version is what one can go
        // back to; the next field checks that it is still there.
        answer.set("rollbackPackageSegment", source_);
        answer.set("rollbackAvailable", is_there(root_ / source_));
        answer.set("activated", activated);
        // Without activation the companion goes on wearing what it wore before, which may be
        // nothing.
        answer.set("activePackageSegment", activated ? candidate_ : previous_);
        answer.set("warnings", warnings_);
        answer.set("transactionState", "committed");
        answer.set("noRecommendationMutation", true);
        answer.set("noPaymentMutation", true);
        for (const char* same : {"installDirectory", "manifestTargetPath", "fileCount", "assetCount",
                                 "installedAssetCount", "totalBytes", "assetUrlByPath", "assets"})
            answer.set(same, installed[same]);
        return answer;
    }

    // Held by reference, so the path has to outlive the object; run_pet_package_update uses it
    // within a single expression.
    const fs::path& root_;
    const std::uint64_t now_ms_;
    std::vector<std::string> warnings_;
    // source_ is the version to be replaced, candidate_ the new one, and previous_ what was worn
    // at the start. previous_ can differ from source_, since a package need not be worn to be
    // updated.
    std::string source_, candidate_, previous_;  // segments
};

}

// Carries the shared fields but no segments, errors or warnings, as no payload has been looked at.
Json disabled_update_result() {
    Json answer = update_result(false);
    answer.set("enabled", false);
    answer.set("reason", "flag_disabled");
    return answer;
}

// Does not run the recovery itself, but takes the notes of one and hands them on as warnings.
Result<Json> run_pet_package_update(const Json& payload, const fs::path& root, std::uint64_t now_ms,
                                    std::vector<std::string> recovery_notes) {
    return Update(root, now_ms, std::move(recovery_notes)).run(payload);
}

}
