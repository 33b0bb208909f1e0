/*
 * Keeps one JSON manifest of clips for each account and game, next to the artifact rows of their
 * files. A change selects the manifest, edits it in memory and replaces it whole, so both steps
 * must share a transaction, or a change made in between would be lost. Storing a clip and keeping
 * one open their own transaction; protect_reviewed_clips joins that of its caller. Protection goes
 * to two places: the manifest entry, and the files through protect_clip_files.
 */
#include "services/match_store/replay_clips.hpp"
#include <algorithm>
#include "base/core/clock.hpp"
#include "base/core/hashing.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::match_store {

namespace {

constexpr std::string_view manifest_schema = "replay_clip_manifest_v1";

// A field may be stored under a camelCase or a snake_case name; callers pass both spellings.
std::string_view text_member(const Json& record, Keys keys) {
    return json_trimmed_string(first_present_key(record, keys));
}

// Returns a pointer into the manifest, so that a caller can edit the clip in place. It is valid
// only while the manifest lives and its list isn't changed. Null when the manifest is of another
// game, has no list of clips, or has no clip with both ids.
Json* find_clip(Json& manifest, std::int64_t game_id, std::string_view scene_id, std::string_view clip_id) {
    if (json_i64_or_zero(first_present_key(manifest, {"gameId", "game_id"})) != game_id) return nullptr;
    if (!manifest["clips"].is_array()) return nullptr;
    const auto clips = manifest.member("clips").items();
    const auto found = std::ranges::find_if(clips, [&](const Json& clip) {
        return text_member(clip, {"clipId", "clip_id"}) == clip_id &&
               text_member(clip, {"sceneId", "scene_id"}) == scene_id;
    });
    return found == clips.end() || !found->is_object() ? nullptr : &*found;
}

Result<Json> with_clip(std::optional<Json> stored, std::string_view account_key, std::int64_t game_id,
                       const Json& clip) {
    Json manifest = stored ? *std::move(stored)
                           : Json::object({{"schemaVersion", manifest_schema},
                                           {"accountKeyHash", sha1_hex(account_key)},
                                           {"gameId", game_id},
                                           {"clips", Json::array()}});
    const Json& before = manifest;
    // A new manifest passes by its construction, so this tests what was stored. Failing here,
    // before the first write, leaves the stored manifest as it was.
    if (json_trimmed_string(before["schemaVersion"]) != manifest_schema || !before["clips"].is_array() ||
        json_i64_or_text(first_present_key(before, {"gameId", "game_id"})) != game_id)
        return fail("replay_clip_manifest_invalid");
    Json::Items clips = manifest.member("clips").take_items();
    // Replacing also moves a clip to the end: with a and b stored, a new a gives b, a.
    std::erase_if(clips, [&](const Json& each) {
        return json_trimmed_string(each["clipId"]) == json_trimmed_string(clip["clipId"]);
    });
    clips.push_back(clip);
    manifest.set("clips", std::move(clips));
    manifest.set("updatedAt", system_clock().unix_ms());
    return manifest;
}

}

DerivedProduct clip_manifest_product(const Json& manifest) {
    return product_of_itself(clip_manifest_consumer, manifest_schema, manifest);
}

Result<> store_replay_clip(std::string_view account_key, std::int64_t game_id, const Json& clip,
                           const std::vector<ArtifactRef>& files) {
    Database database = TRY(open_match_data_hub());
    return database.transaction([&]() -> Result<> {
        auto stored = TRY(select_derived_product(database, account_key, game_id, clip_manifest_consumer));
        // The manifest is checked before any file is recorded: when with_clip fails, no row is
        // inserted either.
        const Json manifest = TRY(with_clip(std::move(stored), account_key, game_id, clip));
        TRY(replace_derived_product(database, account_key, game_id, clip_manifest_product(manifest)));
        const std::int64_t now = system_clock().unix_ms();
        for (const ArtifactRef& file : files) TRY(insert_artifact_ref(database, account_key, game_id, file, now));
        return {};
    });
}

Result<std::optional<Json>> read_replay_clip(std::string_view account_key, std::int64_t game_id,
                                             std::string_view scene_id, std::string_view clip_id) {
    auto manifest = TRY(read_derived_product(account_key, game_id, clip_manifest_consumer));
    Json* clip = manifest ? find_clip(*manifest, game_id, scene_id, clip_id) : nullptr;
    // The manifest is a local copy, so the clip can be moved out of it.
    return clip ? std::optional(std::move(*clip)) : std::nullopt;
}

// The result tells three cases apart. None: the manifest doesn't have the clip. A clip with 0
// files: it had expired or no file of it was found, and the manifest isn't written. A clip with
// more files: the marks are stored. The returned clip carries the new marks in the second case
// too, so callers must look at the number of files.
Result<std::optional<KeptClip>> set_replay_clip_retention(std::string_view account_key, std::int64_t game_id,
                                                          std::string_view scene_id, std::string_view clip_id) {
    Database database = TRY(open_match_data_hub());
    std::optional<KeptClip> kept;
    TRY(database.transaction([&]() -> Result<> {
        auto manifest = TRY(select_derived_product(database, account_key, game_id, clip_manifest_consumer));
        Json* clip = manifest ? find_clip(*manifest, game_id, scene_id, clip_id) : nullptr;
        if (!clip) return {};
        // Of a clip that was cleaned up a file may be left that couldn't be deleted.
        const bool is_gone = json_trimmed_string((*clip)["status"]) == "expired";
        const std::int64_t now = system_clock().unix_ms();
        clip->set("retentionState", "user_kept");
        clip->set("protected", true);
        clip->set("updatedAt", now);
        kept = {*clip, 0};
        if (is_gone) return {};
        kept->files = TRY(protect_clip_files(database, account_key, game_id, clip_id));
        if (kept->files == 0) return {};
        // clip points into this manifest, so the marks set above are already part of what is
        // stored.
        manifest->set("updatedAt", now);
        return replace_derived_product(database, account_key, game_id, clip_manifest_product(*manifest));
    }));
    return kept;
}

Result<> protect_reviewed_clips(Database& database, std::string_view account_key, std::int64_t game_id,
                                const std::vector<std::string>& clip_ids) {
    if (clip_ids.empty()) return {};
    // The files come before the manifest, so that they are protected even when the match has none.
    for (const std::string& clip_id : clip_ids) TRY(protect_clip_files(database, account_key, game_id, clip_id));
    auto manifest = TRY(select_derived_product(database, account_key, game_id, clip_manifest_consumer));
    if (!manifest) return {};
    if ((*manifest)["clips"].is_array())
        for (Json& clip : manifest->member("clips").items()) {
            if (!clip.is_object() || std::ranges::find(clip_ids, json_trimmed_string(clip["clipId"])) == clip_ids.end())
                continue;
            // This replaces an earlier state, "user_kept" included. The retention spares both
            // states alike.
            clip.set("retentionState", "final_review");
            clip.set("protected", true);
        }
    return replace_derived_product(database, account_key, game_id, clip_manifest_product(*manifest));
}

}
