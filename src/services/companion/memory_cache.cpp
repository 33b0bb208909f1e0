/*
 * Stores memory snapshots as sealed files, with the account, persona and revision in the file
 * name. Writing checks the snapshot, compares its revision with those in the folder, seals and
 * replaces the file, and only then removes what is outdated. Reading goes the other way and checks
 * the unsealed content again, including whether it belongs to the place it was found in. An absent
 * file or a stale revision is an ordinary answer, whereas failures of the disk, the key or the
 * content are errors.
 */
#include "services/companion/memory_cache.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/companion/memory_snapshot.hpp"
#include "services/settings/secret_key.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::string_view memory_ending = ".dpapi";

// Appends to the last part of the path instead of adding a part: a folder "cache" has its key
// beside it in "cache.key", not inside it.
fs::path memory_key(fs::path folder) { return folder += ".key"; }

std::unexpected<Error> memory_failure(const char* code, const std::error_code& error) {
    return std::unexpected(Error(error.message()).in(code));
}

// The files of one player and persona
class MemoryFiles {
public:
    // Both parts of the name go through their checks first, so the file name is built from 64
    // lowercase hexadecimal digits and one of the known personas, and can't lead out of the
    // folder.
    static Result<MemoryFiles> open(const fs::path& folder, std::string_view account, std::string_view persona) {
        const std::string slot = TRY(check_memory_persona(persona));
        return MemoryFiles(folder, fmt::format("{}-{}", TRY(check_memory_account(account)), slot));
    }

    fs::path revision(std::uint64_t number) const {
        return folder_ / fmt::format("{}-r{}{}", name_, number, memory_ending);
    }
    // By an earlier release
    fs::path without_revision() const { return folder_ / fmt::format("{}{}", name_, memory_ending); }

    // A failure ends the loop early, so the error is looked at afterwards: a partial list could
    // lack a newer revision and let write_memories replace it with an older one.
    Result<std::vector<std::uint64_t>> revisions() const {
        std::vector<std::uint64_t> found;
        std::error_code error;
        for (fs::directory_iterator entry(folder_, error), end; !error && entry != end; entry.increment(error))
            if (const auto number = revision_of(entry->path().filename().string())) found.push_back(*number);
        if (error) return memory_failure("companion_memory_cache_directory_read_failed", error);
        return found;
    }

private:
    MemoryFiles(const fs::path& folder, std::string name) : folder_(folder), name_(std::move(name)) {}

    // For a name N, "N-r7.dpapi" gives 7, while "N.dpapi" and the files of other players or
    // personas give nothing. The beginning and the ending can't overlap, as ".dpapi" has no "r",
    // so the length below doesn't wrap.
    std::optional<std::uint64_t> revision_of(std::string_view file) const {
        const std::string beginning = name_ + "-r";
        if (!file.starts_with(beginning) || !file.ends_with(memory_ending)) return {};
        return parse_u64(file.substr(beginning.size(), file.size() - beginning.size() - memory_ending.size()));
    }

    fs::path folder_;
    std::string name_;
};

// Stops at the first failure and leaves the remaining files. A file that isn't there is no failure
// for fs::remove.
bool remove_files(const std::vector<fs::path>& files) {
    std::error_code error;
    for (const fs::path& file : files)
        if (!error) fs::remove(file, error);
    return !error;
}

Json write_answer(bool is_written, std::uint64_t revision) {
    return Json::object({{"schemaVersion", memory_snapshot_schema},
                         {"written", is_written},
                         {"revision", revision},
                         {"displayOnly", true},
                         {"providerInputAllowed", false}});
}

Json no_memories(std::string_view reason) { return Json::object({{"available", false}, {"reason", reason}}); }

}

Result<Json> read_memories(const fs::path& folder, const MemoryPlace& place) {
    const MemoryFiles files = TRY(MemoryFiles::open(folder, place.account, place.persona));
    const fs::path file = files.revision(place.revision);
    std::error_code ignored;
    // Looks for the exact revision asked for; neither another revision nor the file without one is
    // tried instead.
    if (!fs::is_regular_file(file, ignored)) return no_memories("cache_missing");

    const std::string sealed = TRY(in("companion_memory_cache_read_failed", read_file(file)));
    const auto key = TRY(in("companion_memory_cache_decrypt_failed", settings::SecretKey::open(memory_key(folder))));
    const std::string text = TRY(in("companion_memory_cache_decrypt_failed", key.unseal(sealed)));
    if (text.empty()) return fail("companion_memory_cache_decrypt_empty");
    Json snapshot = TRY(check_memory_snapshot(TRY(in("companion_memory_cache_decode_failed", parse_json(text)))));

    // The file may have been copied to another one's place.
    const Json& read = snapshot;
    // The place is brought to its stored form before comparing, so capitals or outer spaces in
    // what the page wrote don't count as a mismatch.
    if (read["accountFingerprint"] != Json(TRY(check_memory_account(place.account))))
        return fail("companion_memory_cache_account_mismatch");
    if (read["personaSlot"] != Json(TRY(check_memory_persona(place.persona))))
        return fail("companion_memory_cache_persona_mismatch");
    if (read["revision"].as_u64() != place.revision) return no_memories("revision_mismatch");
    return Json::object({{"available", true},
                         {"snapshot", std::move(snapshot)},
                         {"displayOnly", true},
                         {"providerInputAllowed", false}});
}

Result<Json> write_memories(const fs::path& folder, const Json& snapshot) {
    const Json checked = TRY(check_memory_snapshot(snapshot));
    const MemoryFiles files =
        TRY(MemoryFiles::open(folder, text_of(checked["accountFingerprint"]), text_of(checked["personaSlot"])));
    const std::uint64_t revision = checked["revision"].as_u64().value_or(0);
    std::error_code error;
    // The folder has to exist before it is listed, since a directory iterator reports a missing
    // folder as an error.
    fs::create_directories(folder, error);
    if (error) return memory_failure("companion_memory_cache_directory_create_failed", error);
    const auto stored = TRY(files.revisions());
    // With 5 and 8 stored, 7 is refused and nothing changes on disk. Writing 8 again is allowed
    // and replaces that file.
    if (std::ranges::any_of(stored, [&](std::uint64_t other) { return other > revision; })) {
        Json refused = write_answer(false, revision);
        refused.set("reason", "stale_revision");
        return refused;
    }

    const auto key =
        TRY(in("companion_memory_cache_encrypt_failed", settings::SecretKey::open_or_create(memory_key(folder))));
    TRY(in("companion_memory_cache_write_failed",
           replace_file(files.revision(revision), key.seal(memory_snapshot_text(checked)), {.only_owner = true})));

    // Done after the new file is in place, so a failed write leaves the earlier memories. A failed
    // removal doesn't undo the write: it shows as stalePruned false, and the next accepted write
    // lists the folder afresh.
    std::vector<fs::path> outdated{files.without_revision()};
    for (const std::uint64_t other : stored)
        if (other < revision) outdated.push_back(files.revision(other));
    Json written = write_answer(true, revision);
    written.set("itemCount", checked["memories"].size());
    written.set("stalePruned", remove_files(outdated));
    return written;
}

Result<Json> clear_memories(const fs::path& folder, const MemoryPlace& place) {
    const MemoryFiles files = TRY(MemoryFiles::open(folder, place.account, place.persona));
    bool any_removed = false;
    // Other revisions stay. Files that are already absent still give cleared true, with removed
    // false; an error on the second file comes after the first may already be gone.
    for (const fs::path& file : {files.revision(place.revision), files.without_revision()}) {
        std::error_code error;
        any_removed |= fs::remove(file, error);
        if (error) return memory_failure("companion_memory_cache_clear_failed", error);
    }
    return Json::object({{"cleared", true}, {"removed", any_removed}});
}

}
