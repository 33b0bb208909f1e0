/*
 * Puts into a recording's folder what a later replay has to know about the program and its game
 * data. The static inputs are built once and describe every catalogue by its hash; the catalogues
 * are then stored as files, the archive notes the inputs as a snapshot, and an official evidence
 * document is begun. The order matters, as the archive should name only catalogue files that are
 * already in place. The steps can be repeated on the same folder, and the first failure stops the
 * rest.
 */
#include "services/recording/replay/replay_archive.hpp"
#include <array>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/source_commit.hpp"
#include "services/recording/documents/json_documents.hpp"

namespace tarnivel::recording {

namespace {

struct Catalogue {
    std::string_view name;
    std::string_view resource;
};
// The order counts: archive_replay_context pairs these with the built entries by index, and it
// also enters the snapshot's hash. The name becomes part of the stored file's name.
constexpr Catalogue catalogues[] = {{"runtime_mechanics", "game/runtime_mechanics.json"},
                                    {"skills", "game/skill_catalog.json"},
                                    {"item_haste", "game/item_haste.json"},
                                    {"item_prices", "game/item_prices.json"},
                                    {"purchase", "reminders/item_catalogue.json"},
                                    {"healing", "game/healing_profiles.json"},
                                    {"guide", "game/build_guide_rules.json"},
                                    {"roles", "game/build_role_guides.json"}};

constexpr std::string_view archive_schema = "recording_replay_archive_v1";

// Equal for documents that differ only in the order of their members
std::string canonical_json_sha256(const Json& value) { return sha256_hex(value.to_text()); }

Json catalogue_entry(const Catalogue& catalogue) {
    const Json document = json_resource(catalogue.resource);
    // The digest is part of the file name below, so a changed catalogue gets a new file beside the
    // old one and earlier snapshots keep theirs.
    const std::string digest = canonical_json_sha256(document);
    const Json* version = first_member(document, {"version", "sourceVersion", "mechanicsVersion"});
    return Json::object({{"name", catalogue.name},
                         {"canonicalSha256", digest},
                         {"file", fmt::format("{}/{}-{}.json", session_files::replay_catalogs, catalogue.name, digest)},
                         {"version", version ? *version : Json()}});
}

Json build_static_inputs() {
    Json entries = Json::array();
    for (const Catalogue& catalogue : catalogues) entries.push(catalogue_entry(catalogue));
    Json inputs = Json::object({{"schemaVersion", "recording_static_inputs_v1"},
                                {"catalogs", std::move(entries)},
                                {"sourceCommit", program_source_commit},
                                {"clientVersion", program_version}});
    // The hash is taken before the id is added, so whoever computes it again must leave out
    // `snapshotId`. A different program version or commit gives a different id even with equal
    // catalogues.
    inputs.set("snapshotId", canonical_json_sha256(inputs));
    return inputs;
}

// With an error code, exists doesn't throw but gives false, so a file that can't be examined
// counts as absent.
bool is_there(const fs::path& file) {
    std::error_code error;
    return fs::exists(file, error);
}

// A file that is already there is never overwritten, only read and hashed again. If its content no
// longer fits the digest, the whole archiving fails here, before the archive document is touched.
Result<> keep_catalogue(const fs::path& folder, const Catalogue& catalogue, const Json& entry) {
    const fs::path file = folder / text_of(entry["file"]);
    if (!is_there(file)) return write_recording_json(file, json_resource(catalogue.resource));
    const Json kept = TRY(in("unreadable replay static snapshot", read_json(file)));
    if (canonical_json_sha256(kept) != entry["canonicalSha256"].as_text())
        return fail("replay static snapshot hash mismatch");
    return {};
}

// These three members begin both the archive and the official evidence, and an existing archive is
// compared against them.
Json binding_of(const RecordingSession& session) {
    return Json::object({{"gameId", session.identity.game_id},
                         {"accountKey", session.identity.account},
                         {"userScopeKey", session.identity.user_scope}});
}

Result<> keep_archive(const fs::path& file, const Json& binding) {
    // A file that is missing, unreadable or not an object is replaced by a new archive that starts
    // from the binding.
    Json archive = read_json(file).value_or(Json());
    if (!archive.is_object()) {
        archive = binding;
        archive.set("schemaVersion", archive_schema);
    }
    // An existing archive must agree in all three members, otherwise it is left unchanged. A new
    // one passes, having just been made from them.
    for (const auto& [key, value] : binding.members())
        if (std::as_const(archive)[key] != value) return fail("replay archive binding mismatch");

    const Json& inputs = replay_static_inputs();
    // Snapshots are stored under their id, so repeating this with the same inputs replaces an
    // equal entry, while other inputs add a second one. `lastSnapshotId` names the one used most
    // recently.
    archive.member("snapshots").set(text_of(inputs["snapshotId"]), inputs);
    archive.set("lastSnapshotId", inputs["snapshotId"]);
    archive.set("sampledInputs", session_files::samples);
    archive.set("runtimeEvents", session_files::decision_events);
    archive.set("officialEvidence", session_files::official_evidence);
    return write_recording_json(file, archive);
}

// To be filled once the match has ended
Result<> begin_official_evidence(const fs::path& file, Json receipt) {
    // An existing document stays as it is, so archiving again can't set its status back to
    // "pending" or its attempts to 0.
    if (is_there(file)) return {};
    receipt.set("schemaVersion", official_archive_schema);
    receipt.set("status", "pending");
    for (const char* key : {"attempts", "nextRetryAtUnixMs"}) receipt.set(key, 0);
    for (const char* key : {"detailAvailable", "timelineAvailable"}) receipt.set(key, false);
    return write_recording_json(file, receipt);
}

}

const Json& replay_static_inputs() {
    // Built at the first call, which C++ makes safe across threads, and unchanged until the
    // program ends. Callers may therefore hold on to the reference.
    static const Json inputs = build_static_inputs();
    return inputs;
}

Result<> archive_replay_context(const RecordingSession& session) {
    const auto entries = replay_static_inputs()["catalogs"].items();
    for (std::size_t i = 0; i < entries.size(); ++i) TRY(keep_catalogue(session.folder, catalogues[i], entries[i]));
    const Json binding = binding_of(session);
    TRY(keep_archive(session.file(session_files::replay_context), binding));
    return begin_official_evidence(session.file(session_files::official_evidence), binding);
}

}
