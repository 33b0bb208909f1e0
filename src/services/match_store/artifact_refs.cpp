/*
 * Records the files of a match as database rows keyed by account, game, artifact kind and artifact
 * id. An ArtifactRef measures its file while it is built, the insert writes that size along with
 * the other fields, and a later update can protect all rows of one clip. Paths are stored as
 * given; a relative one is resolved against the data folder when the file is looked up.
 */
#include "services/match_store/artifact_refs.hpp"
#include <system_error>
#include "base/core/clock.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::match_store {

namespace fs = std::filesystem;

namespace {

// The error_code overload doesn't throw, so a file that is missing or can't be read counts as 0
// bytes and the reference can still be built.
std::int64_t size_of_file(const fs::path& path) {
    std::error_code error;
    const auto size = fs::file_size(artifact_file(path), error);
    return error ? 0 : static_cast<std::int64_t>(size);
}

}

ArtifactRef::ArtifactRef(std::string_view artifact_kind, std::string_view artifact_id, std::string_view file,
                         std::string_view hash, bool keep)
    : kind(artifact_kind),
      id(artifact_id),
      path(file),
      content_hash(hash),
      byte_size(size_of_file(file)),
      is_protected(keep) {}

// Without a data folder a relative path comes back unchanged, so it then depends on the working
// directory.
fs::path artifact_file(const fs::path& path) {
    if (path.is_absolute()) return path;
    const auto folder = app_data_dir();
    return folder ? *folder / path : path;
}

Result<> insert_artifact_ref(Database& database, std::string_view account_key, std::int64_t game_id,
                             const ArtifactRef& artifact, std::int64_t created_at) {
    TRY(upsert_account_row(database, account_key));
    // On a repeat of the same key created_at keeps its first value, since the update leaves it
    // out, while last_accessed_at takes the new time. Protection can rise but not fall here:
    // storing 0 over a row with 1 leaves 1.
    TRY(database.run(
        "INSERT INTO artifact_refs( account_key, game_id, artifact_kind, artifact_id, path, content_hash, byte_size, "
        "created_at, last_accessed_at, protected ) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?8, ?9) ON "
        "CONFLICT(account_key, game_id, artifact_kind, artifact_id) DO UPDATE SET path=excluded.path, "
        "content_hash=excluded.content_hash, byte_size=excluded.byte_size, last_accessed_at=excluded.last_accessed_at, "
        "protected=CASE WHEN excluded.protected=1 THEN 1 ELSE artifact_refs.protected END",
        {std::string(account_key), game_id, artifact.kind, artifact.id, artifact.path, artifact.content_hash,
         artifact.byte_size, created_at, std::int64_t{artifact.is_protected}}));
    return {};
}

Result<std::int64_t> protect_clip_files(Database& database, std::string_view account_key, std::int64_t game_id,
                                        std::string_view clip_id) {
    // Comparing with substr takes the clip id literally, so a % or _ in it is no wildcard. For the
    // clip "c1" the ids "c1" and "c1:audio" match, but "c10" doesn't, because its third character
    // is no colon.
    return database.run(
        "UPDATE artifact_refs SET protected=1, last_accessed_at=?1 WHERE account_key=?2 AND game_id=?3 AND "
        "artifact_kind LIKE 'replay_%' AND ( artifact_id=?4 OR ( substr(artifact_id, 1, length(?4))=?4 AND "
        "substr(artifact_id, length(?4) + 1, 1)=':' ) )",
        {system_clock().unix_ms(), std::string(account_key), game_id, std::string(clip_id)});
}

}
