/*
 * Disables or re-enables an installed package by writing or deleting a small policy document in
 * its folder. A request passes a row of checks, and one that fails them gets an ordinary answer
 * with success false and a reason, while a failed write or removal is returned as an error. Only
 * then is the disk changed: first the policy file and, when disabling, the active selection after
 * it. The package is read before the change for its name and phrase, and again afterwards for the
 * state that the answer shows.
 */
#include "commands/companion/pets/policy.hpp"
#include <fmt/format.h>
#include "base/core/text.hpp"
#include "commands/companion/pets/active_package.hpp"
#include "commands/companion/pets/installed_packages.hpp"
#include "commands/companion/pets/local_record.hpp"
#include "commands/companion/pets/package_check.hpp"
#include "commands/companion/pets/package_files.hpp"
#include "commands/companion/pets/package_names.hpp"

namespace tarnivel::pets {

namespace {

constexpr std::string_view local_policy_source = "local_takedown_policy";

Json policy_answer(bool success, std::string_view segment, bool disabled, std::vector<std::string> warnings) {
    return local_change(Json::object({{"success", success},
                                      {"schemaVersion", "tarnivel_pet_package_policy_result_v1"},
                                      {"localPolicySchemaVersion", policy_schema},
                                      {"source", local_policy_source},
                                      {"packageSegment", segment},
                                      {"disabled", disabled},
                                      {"warnings", std::move(warnings)}}));
}

// An empty reason falls back to the source name, a long one is cut with a limit of 240. The
// document and the answer both call this, so they carry the same text.
std::string reason_of(const PolicyPayload& asked) {
    return std::string(asked.reason.empty() ? local_policy_source : first_characters(asked.reason, 240));
}

Json policy_document(const PolicyPayload& asked, const Json& package, std::uint64_t now_ms) {
    Json document = local_record(Json::object({{"schemaVersion", policy_schema},
                                               {"source", local_policy_source},
                                               {"packageSegment", asked.segment},
                                               {"disabled", true},
                                               {"disabledReason", reason_of(asked)},
                                               {"disabledAtMs", now_ms},
                                               {"updatedAtMs", now_ms}}));
    // The policy keeps its own copy of these, taken from the package as it was before the change.
    for (const char* same : {"id", "name", "version", "takedownContact", "sourceLabel"})
        document.set(same, package[same]);
    return document;
}

// fs::remove returns false without an error for a missing file, so allowing a package that has no
// policy succeeds, with policyRemoved false.
Result<bool> remove_policy(const fs::path& path) {
    std::error_code failed;
    const bool removed = fs::remove(path, failed);
    if (failed) return fail(fmt::format("remove companion pet local policy {}", path_text(path)));
    return removed;
}

}

Result<Json> apply_pet_package_policy(const Json& payload, const fs::path& root, std::uint64_t now_ms) {
    const auto asked = PolicyPayload::read(payload);
    // Also answers for a payload that could not be read, so asked is tested before each use; the
    // segment is then empty and disabled is false. The reason package_outside_root goes out as
    // policy_package_outside_root.
    const auto refuse = [&](std::string_view reason, std::vector<std::string> warnings = {}) {
        Json answer = policy_answer(false, asked ? asked->segment : "", asked && asked->disabled, std::move(warnings));
        answer.set("reason", fmt::format("policy_{}", reason));
        return answer;
    };
    if (!asked) return refuse("payload_invalid");
    // Has to stand before the segment is joined to the root to make a path.
    if (!is_safe_pet_package_segment(asked->segment)) return refuse("package_segment_unsafe");
    const fs::path folder = root / asked->segment, path = folder / policy_file_name;
    const auto package = read_installed_pet_package(asked->segment, folder);
    if (!package) return refuse("package_unavailable", {package.error().text()});
    // The verb follows the direction of the change, and the rest comes from the package on disk,
    // not from the payload.
    const std::string phrase = confirmation_phrase(asked->disabled ? "停用" : "启用", *package);
    if (asked->confirmation_phrase != phrase) return refuse("confirmation_phrase_mismatch");
    if (!TRY(lies_in_root(folder, root, "package"))) return refuse("package_outside_root");

    bool removed = false;
    if (asked->disabled)
        TRY(write_json_document(path, policy_document(*asked, *package, now_ms), "companion pet local policy"));
    else
        removed = TRY(remove_policy(path));

    std::vector<std::string> warnings;
    // Has to be read before the selection is cleared; afterwards it would no longer tell that this
    // package was worn.
    const bool was_worn = read_active_pet_segment(root) == asked->segment;
    // The policy is on disk by now, so a failure here is only a warning and success stays true.
    // Allowing a package again skips this and does not put it back on.
    const auto cleared = asked->disabled ? clear_selection_of(asked->segment, root) : Result<bool>(false);
    if (!cleared) warnings.emplace_back("policy_active_selection_clear_failed");
    auto changed = read_installed_pet_package(asked->segment, folder);
    if (!changed) warnings.push_back(changed.error().text());

    Json answer = policy_answer(true, asked->segment, asked->disabled, std::move(warnings));
    for (const char* same : {"id", "name", "version"}) answer.set(same, (*package)[same]);
    answer.set("disabledReason", asked->disabled ? Json(reason_of(*asked)) : Json());
    answer.set("disabledAtMs", asked->disabled ? Json(now_ms) : Json());
    answer.set("updatedAtMs", now_ms);
    answer.set("policyPath", path_text(path));
    answer.set("policyRemoved", removed);
    answer.set("activeSelectionWasTarget", was_worn);
    answer.set("activeSelectionCleared", cleared.value_or(false));
    answer.set("confirmationPhrase", phrase);
    answer.set("package", changed ? std::move(*changed) : Json());
    return answer;
}

}
