/*
 * Offers the commands for replay clips: to create one, follow or cancel its job, verify, keep and
 * export it. Creating returns as soon as the job is listed, and a background task then films
 * through ClipCapture; job state is shared through one ClipJobs. The commands on stored clips
 * first look the record up under the account found in the player's match. They then work on that
 * record and its video, and answer with a schema name and the clip's ids.
 */
#include "commands/postgame/clips/clip_commands.hpp"
#include "base/core/log.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/match_fields.hpp"
#include "commands/postgame/clips/clip_capture.hpp"
#include "commands/postgame/clips/clip_store.hpp"
#include "commands/postgame/clips/replay_vision.hpp"
#include "commands/postgame/clips/scene_clips.hpp"
#include "commands/postgame/scenes/clip_evidence.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/web_view/dialogs.hpp"
#include "services/match_store/replay_clips.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::commands {

namespace {

namespace fs = std::filesystem;

// The account is kept beside the record because later changes in the match store ask for it again.
struct StoredClip {
    ClipId id;
    std::string account;
    Json record;
};

// One of the player's own
Result<StoredClip> find_stored_clip(const CommandCall& call) {
    // The payload only names the clip. The account comes from the match that the client knows, so
    // a clip is looked up only among those of the current player.
    ClipId id = TRY(read_clip_id(call["payload"]));
    const lcu::ReplayOf replay = TRY(lcu::find_replay(call.application.managed().get<lcu::ClientLink>(), id.game_id));
    PlayersMatch own = TRY(find_players_match(call.scope, replay));
    auto clip = match_store::read_replay_clip(own.account, id.game_id, id.scene, id.clip);
    // Two layers: the outer one is empty when the store couldn't be read, the inner one when it
    // holds no such clip.
    if (!clip) return fail("replay_clip_repository_unavailable");
    if (!*clip) return fail("replay_clip_not_found");
    return StoredClip{std::move(id), std::move(own.account), **std::move(clip)};
}

Result<fs::path> data_folder() {
    auto folder = app_data_dir();
    if (!folder) return fail("replay_clip_storage_unavailable");
    return *std::move(folder);
}

// The common head of the answers; callers add their own fields to it.
Json answer(std::string_view schema, const ClipId& id) {
    return Json::object({{"schemaVersion", schema},
                         {"success", true},
                         {"gameId", id.game_id},
                         {"sceneId", id.scene},
                         {"clipId", id.clip}});
}

Result<Json> create_clip(ClipJobs& jobs, const bridge::ServiceContext& context, const CommandCall& call) {
    ClipRequest request = TRY(prepare_clip(call.scope, context, call["payload"]));
    const std::int64_t now = call.scope.clock().unix_ms();
    // Drops the first five characters of the clip's id, so "abcde123" would give "replay_job_123".
    // An id shorter than five would make substr throw.
    const std::string id = fmt::format("replay_job_{}", std::string_view(request.id.clip).substr(5));
    std::stop_source cancel;
    // The job is listed before its task starts, so the page can ask for it by the returned id at
    // once. If ClipJobs refuses it, no task is started.
    Json job = TRY(jobs.add(Json::object({{"schemaVersion", "replay_clip_job_v1"},
                                          {"jobId", id},
                                          {"gameId", request.id.game_id},
                                          {"sceneId", request.id.scene},
                                          {"viewMode", current_observer},
                                          {"status", "preparing_replay"},
                                          {"progress", 0.0},
                                          {"createdAt", now},
                                          {"updatedAt", now},
                                          {"cancellable", true},
                                          {"clip", nullptr},
                                          {"errorCode", nullptr}}),
                            cancel));
    // Copies of a stop_source share one state, so the task sees a stop asked for through the
    // source given to ClipJobs. The task holds `jobs` by reference, and so ClipJobs must outlive
    // it.
    context.tasks.start("replay clip", [&jobs, id, cancel, request = std::move(request)](const Scope& scope) {
        // Runs after a normal end too, when the job has already been completed or failed;
        // fail_with must therefore leave an ended job alone.
        const AtExit end([&] { jobs.fail_with(id, "replay_clip_failed"); });  // else a defect would keep it busy
        ClipCapture(jobs, id, request).run(scope, cancel);
    });
    return job;
}

Result<Json> verify_clip(const CommandCall& call) {
    const StoredClip clip = TRY(find_stored_clip(call));
    const fs::path video = TRY(verify_clip_video(TRY(data_folder()), clip.record));
    // The size is read after the check, and the file may have gone in between, which is told as a
    // missing asset.
    std::error_code missing;
    const auto size = fs::file_size(video, missing);
    if (missing) return fail("replay_clip_asset_missing");
    Json verified = answer("replay_clip_verification_v1", clip.id);
    verified.set("verified", true);
    verified.set("sizeBytes", size);
    verified.set("sha256", json_trimmed_string(clip.record["sha256"]));
    // The extension comes with its dot: ".MP4" becomes "mp4". An empty one would make substr
    // throw.
    verified.set("container", ascii_lower(video.extension().string()).substr(1));
    return verified;
}

Result<Json> keep_clip(ClipJobs& jobs, const CommandCall& call) {
    // The id is read only to have a malformed one refused first, before the wished state is looked
    // at or the client is asked. find_stored_clip reads it again.
    TRY(read_clip_id(call["payload"]));
    if (json_trimmed_string(first_present_key(call["payload"], {"retentionState", "retention_state"})) != "user_kept")
        return fail("unsupported_replay_clip_retention_state");
    const StoredClip clip = TRY(find_stored_clip(call));
    const std::string_view status = json_trimmed_string(clip.record["status"]);
    // Only a completed clip can be kept; an expired one gets its own code, so that the page can
    // tell it from one still in the making.
    if (status != "completed") return fail(status == "expired" ? "replay_clip_expired" : "replay_clip_not_ready");
    // A null `fileUrl` is taken as the sign that the video is gone, before anything is changed in
    // the store.
    if (with_replay_clip_urls(clip.record)["fileUrl"].is_null()) return fail("replay_clip_asset_missing");
    const auto kept =
        match_store::set_replay_clip_retention(clip.account, clip.id.game_id, clip.id.scene, clip.id.clip);
    if (!kept) return fail("replay_clip_repository_unavailable");
    if (!*kept) return fail("replay_clip_not_found");
    // The clip was found, but no file of it came under protection, so the page must not be told
    // that it is kept.
    if ((*kept)->files == 0) return fail("replay_clip_artifacts_unavailable");
    // The store has the new state by now, so a failed refresh of the scenes is logged and doesn't
    // fail the command.
    if (const auto shown = refresh_scene_clips(clip.account, clip.id.game_id); !shown)
        log::warn({"tarnivel_app_lib::commands::replay_capture"},
                  "replay clip kept but stored scene manifest refresh failed",
                  {{"game_id", clip.id.game_id}, {"clip_id", clip.id.clip}, {"error", shown.error().text()}});
    Json now = with_replay_clip_urls((*kept)->clip);
    // ClipJobs gets the new record as well, so that what it shows agrees with the store. This has
    // to come before the record is moved into the answer.
    jobs.show(now);
    Json told = answer("replay_clip_retention_v1", clip.id);
    told.set("retentionState", "user_kept");
    told.set("protected", true);
    told.set("protectedArtifacts", (*kept)->files);
    told.set("clip", std::move(now));
    return told;
}

Result<Json> export_clip(const settings::Settings& settings, const CommandCall& call) {
    const StoredClip clip = TRY(find_stored_clip(call));
    const fs::path data = TRY(data_folder());
    // The video is looked for before the dialog opens, so the player isn't asked for a path when
    // there is nothing to export.
    const fs::path video = TRY(find_clip_video(data, clip.record));
    const std::string_view locale = settings::client_locale_from_settings(settings);
    const std::string extension = ascii_lower(video.extension().string()).substr(1);
    const auto picked =
        ask_for_path(call.application, call.scope,
                     {.kind = FileDialog::Kind::save_file,
                      .title = std::string(native_text(locale, "clip_export.title")),
                      .file_name = fmt::format("tarnivel-{}-{}-{}.{}", clip.id.game_id,
                                               scene_folder_name(clip.id.scene), clip.id.clip, extension),
                      .filters = {{std::string(native_text(locale, "clip_export.filter")), {extension}}},
                      .parent = call.window});
    // Again two layers: the outer one is empty if the dialog failed, the inner one if the player
    // closed it without a choice. The latter is an answer with `canceled`, not an error.
    if (!picked) return fail("replay_clip_export_dialog_failed");
    if (!*picked)
        return Json::object({{"schemaVersion", "replay_clip_export_v1"}, {"success", false}, {"canceled", true}});
    // Brought to lower case once, so that the export and the answer use the same spelling of the
    // hash.
    const std::string sha256 = ascii_lower(json_trimmed_string(clip.record["sha256"]));
    TRY(export_clip_video(data, video, sha256, **picked));
    std::error_code gone;
    Json exported = answer("replay_clip_export_v1", clip.id);
    exported.set("canceled", false);
    exported.set("sizeBytes", fs::file_size(video, gone));
    exported.set("sha256", sha256);
    exported.set("path", (*picked)->string());
    return exported;
}

}

// The handlers that touch jobs share one ClipJobs and keep it alive together; verifying and
// exporting do without it. The export keeps a reference to the settings, which must outlive the
// registry.
void add_clip_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    const auto jobs = std::make_shared<ClipJobs>(context.tasks.clock());
    registry.add("replay_clip_create",
                 [jobs, context](CommandCall& call) { return create_clip(*jobs, context, call); });
    registry.add("replay_clip_get_job", [jobs](CommandCall& call) { return jobs->get(call.text("jobId")); });
    registry.add("replay_clip_cancel", [jobs](CommandCall& call) { return jobs->cancel(call.text("jobId")); });
    registry.add("replay_clip_verify", [](CommandCall& call) { return verify_clip(call); });
    registry.add("replay_clip_set_retention", [jobs](CommandCall& call) { return keep_clip(*jobs, call); });
    registry.add("replay_clip_export",
                 [&settings = context.settings](CommandCall& call) { return export_clip(settings, call); });
}

}
