/*
 * Keeps, in one small file under the packages' root, which installed pet package the companion
 * wears. Reading and writing go through the same check that the package can be worn, so a
 * selection whose package was removed or disabled later is noticed at the next read. An answer
 * says one of three things: a package is active, the built-in figure is worn, or the selection was
 * refused. Refusals are ordinary answers with "success" false, while trouble with the file itself
 * is an error.
 */
#include "commands/companion/pets/active_package.hpp"
#include <fmt/format.h>
#include "base/core/json_fields.hpp"
#include "base/core/kept_file.hpp"
#include "commands/companion/pets/installed_packages.hpp"
#include "commands/companion/pets/local_record.hpp"
#include "commands/companion/pets/package_files.hpp"
#include "commands/companion/pets/package_names.hpp"

namespace tarnivel::pets {

namespace {

constexpr std::string_view selection_schema = "tarnivel_pet_package_active_selection_v1";

enum class Asked { read, write };
// A constant expression, so both names are literals and the view never dangles.
constexpr std::string_view source_of(Asked asked) {
    return asked == Asked::read ? "native_active_selection" : "native_active_selection_write";
}

// The fields that all answers share. "active" is separate from "success": with the built-in figure
// the call succeeds though no package is active.
Json selection_answer(const fs::path& root, bool success, bool active, Asked asked) {
    return Json::object({{"success", success},
                         {"schemaVersion", selection_schema},
                         {"source", source_of(asked)},
                         {"active", active},
                         {"activeSelectionPath", path_text(selection_path(root))},
                         {"selectionScope", "active_installed_pet_pointer_only"},
                         {"localOnly", true},
                         {"noUpload", true},
                         {"readOnly", asked == Asked::read},
                         {"noWrite", asked == Asked::read}});
}

Json builtin_pet_selection_result(const fs::path& root, Asked asked) {
    // A write without a segment and a read without a file both end here. "cleared" is true for
    // each such write, even when there was no file to remove.
    const bool cleared = asked == Asked::write;
    Json answer = selection_answer(root, true, false, asked);
    answer.set("reason", cleared ? "active_selection_cleared" : "active_selection_missing");
    answer.set("cleared", cleared);
    answer.set("defaultPetSource", "built_in_persona_manifest");
    return answer;
}

// Says Asked::read also when a write was refused, since nothing was written then. The warnings are
// a list in either case, empty when there is no text.
Json fallback_pet_selection_result(const fs::path& root, std::string_view reason, std::string warning = {}) {
    Json answer = selection_answer(root, false, false, Asked::read);
    answer.set("reason", fmt::format("active_selection_{}", reason));
    answer.set("warnings", warning.empty() ? Json::array() : Json::array({warning}));
    answer.set("defaultPetSource", "built_in_persona_manifest");
    return answer;
}

Json build_active_pet_package_view(const fs::path& root, Json package, Json selected_at_ms, Asked asked) {
    Json view = selection_answer(root, true, true, asked);
    view.set("installedIndexSchemaVersion", installed_schema);
    view.set("selectedAtMs", std::move(selected_at_ms));
    // Repeats the package's main fields at the top level of the view. This must come before the
    // package is moved into the view below, which leaves it without them.
    for (const char* same :
         {"packageSegment", "installDirectory", "manifestTargetPath", "localInstallDirectory", "id", "name", "version",
          "assetCount", "installedAssetCount", "missingInstalledAssetCount", "assetUrlByPath", "assets", "manifest"})
        view.set(same, package[same]);
    view.set("package", std::move(package));
    return view;
}

// The package, or why it can't be worn
std::expected<Json, Json> read_wearable(std::string_view segment, const fs::path& root) {
    const auto refuse = [&](std::string_view reason, std::string warning = {}) {
        return std::unexpected(fallback_pet_selection_result(root, reason, std::move(warning)));
    };
    // The segment may come from a page or from the file, so it is checked before it becomes part
    // of a path; otherwise it could lead out of the root.
    if (!is_safe_pet_package_segment(segment)) return refuse("package_segment_unsafe");
    auto package = read_installed_pet_package(segment, root / segment);
    if (!package) return refuse("package_unavailable", package.error().text());
    // Only a true "disabled" refuses the package; a missing field or any other value lets it be
    // worn.
    if ((*package)["disabled"] != Json(true)) return std::move(*package);
    const auto why = (*package)["disabledReason"].as_text();
    // With "disabledReason" set to "old", the warning is "disabled_reason_old"; without a text
    // there the list of warnings stays empty.
    return refuse("package_disabled", why ? fmt::format("disabled_reason_{}", *why) : "");
}

bool is_selection(const Json& written) { return written["schemaVersion"] == Json(selection_schema); }
// A view into the document, valid only as long as that lives; a missing segment presumably reads
// as empty and is refused later as unsafe.
std::string_view segment_in(const Json& written) { return trim(text_of(written["packageSegment"])); }

Json selection_document(std::string_view segment, const Json& package, std::uint64_t now_ms) {
    Json document = local_record(Json::object({{"schemaVersion", selection_schema},
                                               {"source", "native_user_selection"},
                                               {"selectedAtMs", now_ms},
                                               {"packageSegment", segment}}));
    // Copied for whoever reads the file. The package itself is found again by its segment alone,
    // so these may grow old without harm to the selection.
    for (const char* same : {"installDirectory", "manifestTargetPath", "id", "name", "version"})
        document.set(same, package[same]);
    return document;
}

Result<bool> clear_selection(const fs::path& root) {
    const fs::path path = selection_path(root);
    const auto existed = remove_kept_file(path);
    // Only a failed removal is an error. A file that wasn't there gives false.
    if (!existed) return fail(fmt::format("clear companion pet active selection {}", path_text(path)));
    return existed;
}

}

fs::path selection_path(const fs::path& root) { return root / "tarnivel-active-pet-package.json"; }

Result<Json> get_active_pet_package(const fs::path& root) {
    const fs::path path = selection_path(root);
    std::error_code failed;
    // Whatever isn't a regular file, or can't be examined, counts as no selection, and the
    // companion wears its own figure.
    if (!fs::is_regular_file(path, failed)) return builtin_pet_selection_result(root, Asked::read);
    const auto kept = read_kept_json(path);
    if (!kept) return fail(fmt::format("read companion pet active selection {}", path_text(path)));
    // The file is there but holds no usable JSON: a refusal that pages can show, unlike the failed
    // read above.
    if (kept->source == KeptJson::Source::neither) return fallback_pet_selection_result(root, "invalid_json");
    const Json& written = kept->document;
    if (!is_selection(written)) return fallback_pet_selection_result(root, "schema_invalid");
    auto package = read_wearable(segment_in(written), root);
    // The error is itself a finished answer, so it is returned as a successful result with
    // "success" false.
    if (!package) return std::move(package.error());
    // The time is the one kept in the file, from when the package was chosen, not the time of this
    // read.
    return build_active_pet_package_view(root, std::move(*package), written["selectedAtMs"], Asked::read);
}

// Gives the segment as the file names it, without looking whether that package is installed or
// enabled. A file that can't be read, has another schema or names an unsafe segment gives nothing.
std::optional<std::string> read_active_pet_segment(const fs::path& root) {
    const auto kept = read_kept_json(selection_path(root));
    if (!kept || !is_selection(kept->document) || !is_safe_pet_package_segment(segment_in(kept->document))) return {};
    return std::string(segment_in(kept->document));
}

Result<Json> write_active_pet_selection(std::string_view segment, const fs::path& root, std::uint64_t now_ms) {
    // Trimmed first, so a segment of spaces clears the selection like an empty one.
    segment = trim(segment);
    if (segment.empty()) {
        TRY(clear_selection(root));
        return builtin_pet_selection_result(root, Asked::write);
    }
    auto package = read_wearable(segment, root);
    // Returned before the file is touched, so a refused package leaves the former selection in
    // force.
    if (!package) return std::move(package.error());
    const fs::path path = selection_path(root);
    // The view below is built only once the file is replaced, so no page hears of a selection that
    // wasn't kept.
    TRY(in(fmt::format("write companion pet active selection {}", path_text(path)),
           replace_kept_file(path, selection_document(segment, *package, now_ms).to_pretty_text())));
    return build_active_pet_package_view(root, std::move(*package), now_ms, Asked::write);
}

Result<bool> clear_selection_of(std::string_view segment, const fs::path& root) {
    // An absent selection is unequal to every segment, even an empty one, so a selection of
    // another package, or none, leaves the file alone and gives false.
    if (read_active_pet_segment(root) != segment) return false;
    return clear_selection(root);
}

}
