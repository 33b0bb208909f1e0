/*
 * Turns a filmed video into a stored clip and finds it again later. describe_clip makes the
 * record, with a path relative to the data folder and a hash; store_clip writes it to a manifest
 * beside the video and then enters both files in the match store. That manifest marks a clip as
 * finished: remove_unfinished_clips deletes clip folders without one. For reading, find_clip_video
 * leads from a record to a checked file, verify_clip_video adds size and container, and
 * export_clip_video copies the file out and compares the copy with the hash.
 */
#include "commands/postgame/clips/clip_store.hpp"
#include <algorithm>
#include "base/core/atomic_copy.hpp"
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"
#include "commands/postgame/clips/replay_vision.hpp"
#include "commands/postgame/clips/scene_clips.hpp"
#include "commands/postgame/clips/webm_container.hpp"
#include "services/match_store/replay_clips.hpp"
#include "services/match_store/replay_retention.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target_of_log{"tarnivel_app_lib::commands::replay_capture"};
constexpr std::string_view manifest_name = "replay_clip_manifest_v1.json";

Result<std::string> hash_of(const fs::path& file) {
    auto hash = file_sha256_hex(file);
    if (!hash) return fail("replay_clip_asset_unreadable");
    return hash;
}

// Only the time reached is measured here. The other values are fixed, so this belongs only in the
// record of a clip that has been through prepare_clip and ClipRecorder::film.
Json how_it_was_checked(double reached) {
    return Json::object({{"schemaVersion", "replay_capture_verification_v1"},
                         {"accountGameSceneBinding", true},
                         {"replayProcessGameId", true},
                         {"seekReachedWindowStart", true},
                         {"recordingTimelineReachedEnd", true},
                         {"recordingApiParameters", true},
                         {"webmContainer", true},
                         {"mediaDuration", "verify_on_decode"},
                         {"cameraSubject", "unverified"},
                         {"maxRecordedGameTimeSec", to_thousandths(reached)}});
}

Json how_long_it_stays() {
    return Json::object({{"retentionDays", 30},
                         {"maxBytes", 20ll << 30},
                         {"protectionStates", Json::array({"user_kept", "pinned", "final_review"})}});
}

void warn(const ClipRequest& request, std::string_view message, const Error& error) {
    log::warn(target_of_log, message,
              {{"game_id", request.id.game_id}, {"clip_id", request.id.clip}, {"error", error.text()}});
}

// Links are resolved, so that lies_within compares real places. A folder that doesn't exist is
// reported as a missing asset.
Result<fs::path> real_clips_folder(const fs::path& data_folder) {
    std::error_code missing;
    fs::path folder = fs::canonical(data_folder / match_store::replay_clips_folder, missing);
    if (missing) return fail("replay_clip_asset_missing");
    return folder;
}

// Lets "a/b/video.webm" through, but not an absolute path, "a/../video.webm" or a trailing slash,
// which yields an empty part. On Windows a colon could also name a drive or a stream within a
// file.
bool is_plain_path(const fs::path& path) {
    return !path.empty() && path.is_relative() && std::ranges::none_of(path, [](const fs::path& part) {
        return part.empty() || part == "." || part == ".." || part.string().find_first_of("\\:") != std::string::npos;
    });
}

bool is_sha256(std::string_view text) {
    constexpr std::size_t length = 64;
    return text.size() == length && text.find_first_not_of("0123456789abcdefABCDEF") == text.npos;
}

}

Result<Json> describe_clip(const ClipRequest& request, const FilmedClip& filmed, const Json& vision,
                           std::int64_t now_ms) {
    std::error_code missing;
    // The stored path is made by lexically_relative, which compares text only, so the video's path
    // must be in the same resolved form as this one.
    const fs::path data = fs::canonical(request.data_folder, missing);
    if (missing || !lies_within(filmed.video, data)) return fail("replay_clip_path_outside_app_data");
    const std::string sha256 = TRY(hash_of(filmed.video));
    return Json::object({
        {"schemaVersion", "replay_clip_v1"},
        {"clipId", request.id.clip},
        {"accountKeyHash", request.account_hash()},
        {"gameId", request.id.game_id},
        {"sceneId", request.id.scene},
        {"startTimeSec", request.window.start},
        {"endTimeSec", request.window.end},
        {"source", "riot_replay_api"},
        {"viewMode", current_observer},
        {"visionMode", vision["visionMode"]},
        {"fogOfWarState", vision["fogOfWarState"]},
        {"fogOfWarApiValue", vision["fogOfWarApiValue"]},
        {"visionVerified", vision["visionVerified"]},
        {"visionAttribution", vision["visionAttribution"]},
        {"visionEvidence",
         Json::object({{"source", "riot_replay_render"}, {"stateConsistent", vision["stateConsistent"]}})},
        {"targetParticipantId", nullptr},
        {"verified", false},
        {"captureVerified", true},
        {"captureVerification", how_it_was_checked(filmed.reached)},
        {"status", "completed"},
        {"analysisStatus", "not_analyzed"},
        {"retentionState", "candidate"},
        {"protected", false},
        {"retentionPolicy", how_long_it_stays()},
        {"codec", filmed.format.codec},
        {"filePath", filmed.video.lexically_relative(data).generic_string()},
        {"sha256", sha256},
        {"sizeBytes", filmed.size},
        {"width", filmed.format.width},
        {"height", filmed.format.height},
        {"fps", static_cast<int>(filmed.format.frames_per_second)},
        {"frameSource", "webm_on_demand"},
        {"frameExtractionVersion", "webview2_canvas_v1"},
        {"recordingPasses", 1},
        {"officialEventTimesSec", Json(request.marker_times)},
        {"frames", Json::array()},
        {"createdAt", now_ms},
        {"updatedAt", now_ms},
    });
}

// The order matters: the manifest must be on disk before it can be hashed, and the store gets the
// hashes of both files. A failure up to that point fails the call; later ones are only logged.
Result<Json> store_clip(const ClipRequest& request, const Json& clip) {
    const fs::path file = request.folder() / manifest_name;
    const Json manifest = Json::object({{"schemaVersion", "replay_clip_manifest_v1"},
                                        {"gameId", request.id.game_id},
                                        {"sceneId", request.id.scene},
                                        {"clips", Json::array({clip})},
                                        {"updatedAt", clip["updatedAt"]}});
    if (!replace_json(file, manifest)) return fail("replay_clip_manifest_write_failed");
    const std::string& id = request.id.clip;
    const fs::path video = request.data_folder / text_of(clip["filePath"]);
    const auto stored =
        match_store::store_replay_clip(request.account, request.id.game_id, clip,
                                       {{"replay_video", id, video.string(), text_of(clip["sha256"]), false},
                                        {"replay_clip_manifest", id, file.string(), TRY(hash_of(file)), false}});
    // This cause is passed on as it is; other failures of the store become one general error.
    if (!stored && stored.error().cause() == "replay_clip_manifest_invalid") return std::unexpected(stored.error());
    if (!stored) return fail("replay_clip_repository_unavailable");

    // From here on the clip is there, whatever else fails.
    if (const auto shown = refresh_scene_clips(request.account, request.id.game_id); !shown)
        warn(request, "replay clip persisted but stored scene manifest refresh failed", shown.error());
    if (const auto swept = match_store::run_replay_artifact_retention(); !swept)
        warn(request, "replay clip persisted but retention sweep failed", swept.error());
    auto now = match_store::read_replay_clip(request.account, request.id.game_id, request.id.scene, id);
    // Prefers the record as the store now has it, and falls back to the one passed in if that
    // can't be read or is gone.
    return now && *now ? **std::move(now) : clip;
}

// A clip that is still being filmed or stored has no manifest yet and would be deleted too, so
// this may run only while none is in the making.
void remove_unfinished_clips(const fs::path& clips_folder) {
    constexpr int depth_of_clips = 3;  // account, match, scene
    std::vector<fs::path> unfinished;
    std::error_code failed;
    for (fs::recursive_directory_iterator entry(clips_folder, failed), end; !failed && entry != end;
         entry.increment(failed)) {
        // Entries directly in the clips folder have depth 0, so accounts are 0, matches 1, scenes
        // 2 and clips 3. Nothing below a clip is visited.
        if (entry.depth() < depth_of_clips) continue;
        entry.disable_recursion_pending();
        std::error_code unreadable;
        const bool is_clip = entry->path().filename().string().starts_with("clip_") &&
                             fs::is_directory(entry->symlink_status(unreadable));
        // exists clears the error when the manifest is merely absent. An error that remains means
        // that nobody can tell, and the folder stays.
        if (is_clip && !fs::exists(entry->path() / manifest_name, unreadable) && !unreadable)
            unfinished.push_back(entry->path());
    }
    // Removed only after the walk, as deleting folders under a running iterator could upset it.
    // One that can't be removed doesn't keep the others.
    for (const fs::path& folder : unfinished) fs::remove_all(folder, failed);
}

Result<fs::path> find_clip_video(const fs::path& data_folder, const Json& clip) {
    const std::string_view status = json_trimmed_string(clip["status"]);
    if (status != "completed") return fail(status == "expired" ? "replay_clip_expired" : "replay_clip_not_ready");
    const fs::path path = json_trimmed_string(first_present_key(clip, {"filePath", "file_path"}));
    if (!is_plain_path(path)) return fail("replay_clip_export_source_invalid");
    const fs::path clips = TRY(real_clips_folder(data_folder));
    std::error_code missing;
    const fs::path video = fs::canonical(data_folder / path, missing);
    if (missing) return fail("replay_clip_asset_missing");
    // The path is resolved by now, so a link that leads out of the clips folder fails here even
    // though its text looked plain.
    if (!lies_within(video, clips) || !fs::is_regular_file(video, missing) ||
        !one_of(ascii_lower(video.extension().string()), {".webm", ".mp4"}))
        return fail("replay_clip_export_source_invalid");
    // An empty file counts as missing. On failure file_size returns a huge number rather than 0,
    // hence the second test.
    if (fs::file_size(video, missing) == 0 || missing) return fail("replay_clip_asset_missing");
    const std::string_view expected = json_trimmed_string(clip["sha256"]);
    // A malformed hash in the record is refused before the whole video is read to compute the real
    // one.
    if (!is_sha256(expected) || !ascii_equal(expected, TRY(hash_of(video))))
        return fail("replay_clip_export_integrity_mismatch");
    return video;
}

Result<fs::path> verify_clip_video(const fs::path& data_folder, const Json& clip) {
    const fs::path video = TRY(find_clip_video(data_folder, clip));
    std::error_code missing;
    const auto size = static_cast<std::int64_t>(fs::file_size(video, missing));
    if (missing) return fail("replay_clip_asset_missing");
    const std::int64_t expected = lenient_i64(first_present_key(clip, {"sizeBytes", "size_bytes"}));
    // A record without a positive size skips this comparison; the hash has already been compared.
    if (expected > 0 && expected != size) return fail("replay_clip_integrity_mismatch");
    if (ascii_equal(video.extension().string(), ".webm")) TRY(check_webm_container(video));
    return video;
}

// The video must be given as find_clip_video returns it, resolved, or the comparison with the
// target would miss that both are the same file.
Result<> export_clip_video(const fs::path& data_folder, const fs::path& video, std::string_view sha256,
                           const fs::path& target) {
    const fs::path clips = TRY(real_clips_folder(data_folder));
    std::error_code none;
    // A target that doesn't exist yet sets the error code, and so can't be the source.
    if (fs::canonical(target, none) == video && !none) return fail("replay_clip_export_target_is_source");
    // weakly_canonical also copes with a folder that doesn't exist yet. Exports into the clips
    // folder are refused.
    if (const fs::path folder = fs::weakly_canonical(target.parent_path(), none); !none && lies_within(folder, clips))
        return fail("replay_clip_export_target_is_managed");
    // For match.webm this is .match.webm.tarnivel, in the target's own folder, where is_right
    // looks for it.
    const std::string name = fmt::format(".{}.tarnivel", target.filename().string());
    const auto is_right = [&]() -> Result<> {
        // Hashes the copy and not the source, so that damage done while copying is noticed as
        // well.
        if (ascii_equal(sha256, TRY(hash_of(target.parent_path() / name)))) return {};
        return fail("replay_clip_export_integrity_mismatch");
    };
    const auto copied = replace_with_copy(target, video, {.temporary_name = name, .before_replacing = is_right});
    // Errors with this prefix, such as those of is_right, keep their cause; others are reported as
    // a failed write.
    if (copied || copied.error().cause().starts_with("replay_clip_")) return copied;
    return fail("replay_clip_export_write_failed");
}

}
