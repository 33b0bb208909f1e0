/*
 * Carries one clip job from the replay's download to its end in ClipJobs. The run opens the
 * replay, films it, puts the game back and only then stores the clip. What clean-up has to do
 * follows from two members: `before_`, the state found once the game answered, and `launched_`,
 * set when this job started the game itself. Each step returns its error code, and only run()
 * decides what the job is told.
 */
#include "commands/postgame/clips/clip_capture.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/log.hpp"
#include "commands/postgame/clips/clip_recorder.hpp"
#include "commands/postgame/clips/clip_store.hpp"
#include "commands/postgame/clips/replay_vision.hpp"
#include "commands/postgame/scenes/clip_evidence.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::replay_capture"};
constexpr std::string_view cancelled_clip = "replay_clip_cancelled";

// A program that ends waits for its tasks, though not for ever.
constexpr auto longest_clean_up = 12s;

// The game doesn't say that the disk is full: its video only ends too early, or isn't there.
bool lacks_room(const std::filesystem::path& folder) {
    // 64 << 20 is 67,108,864 bytes, or 64 MiB.
    constexpr std::uint64_t size_of_a_clip = 64 << 20;
    // If the free space can't be found out, the threshold itself stands in for it, and since it
    // isn't less than itself the disk counts as having room.
    return available_disk_space(folder).value_or(size_of_a_clip) < size_of_a_clip;
}

// Only a plain true stops the job; a state without this field passes.
Result<> check_no_game(const Json& state) {
    return state["configuration"]["isPlayingGame"].as_bool() == true ? fail("game_in_progress") : Result<>();
}

}

void ClipCapture::run(const Scope& program, std::stop_source cancel) {
    // Joins both reasons to stop in one token: the job's own cancelling and the end of the
    // program. If the program is stopping already, the callback runs at once.
    const std::stop_callback end_with_program(program.stop(), [&] { cancel.request_stop(); });
    const Scope scope(program.clock(), cancel.get_token());
    const lcu::ClientLink& link = request_.replay.link;
    Result<Json> clip = fail("");
    if (auto api = live_client::ReplayApi::open(*link.http, link.settings))
        clip = capture(scope, ReplayGame(*std::move(api), request_.id.game_id));
    else
        clip = std::unexpected(api.error());
    if (clip) {
        report("finalizing", 0.94);
        // The game has been restored by now, since capture() cleans up before it returns.
        clip = store_clip(request_, *clip);
        if (!clip && lacks_room(request_.folder())) clip = fail("disk_full");
    }
    if (clip) return jobs_.complete(job_id_, with_replay_clip_urls(*clip));

    // Once a stop was asked for, any failure is told as a cancelling, whatever its cause. A clip
    // that was stored in spite of a late stop has already been completed above.
    const std::string error(scope.stopping() ? cancelled_clip : clip.error().cause());
    std::error_code ignored;
    // The files go before the job is told of its end. A folder that was never made is no error,
    // and one that can't be removed doesn't hide the job's own error.
    std::filesystem::remove_all(request_.folder(), ignored);
    if (error != cancelled_clip)
        log::warn(
            target, "replay clip capture failed",
            {{"job_id", job_id_}, {"game_id", request_.id.game_id}, {"scene_id", request_.id.scene}, {"error", error}});
    jobs_.fail_with(job_id_, error);
}

Result<Json> ClipCapture::capture(const Scope& scope, const ReplayGame& game) {
    Result<Json> clip = fail("");
    if (auto open = open_replay(scope, game)) {
        before_ = *std::move(open);
        clip = film(scope, game);
    } else {
        clip = std::unexpected(open.error());
    }
    // Not with the job's scope: one that was cancelled would leave the game recording.
    const auto restored = clean_up(Scope(scope.clock()).within(longest_clean_up), game);
    if (restored) return clip;
    log::warn(target, "replay state restore failed",
              {{"job_id", job_id_},
               {"error", restored.error().text()},
               {"capture_error", clip ? Json() : Json(clip.error().text())}});
    // A game that couldn't be put back fails the job even if the clip was filmed. If filming
    // failed too, its error is the one returned, and the other is only logged.
    return clip ? std::unexpected(restored.error()) : clip;
}

Result<ReplayState> ClipCapture::open_replay(const Scope& scope, const ReplayGame& game) {
    report("preparing_replay", 0.03);
    const PlayersMatch own = TRY(find_players_match(scope, request_.replay));
    Json state = TRY(lcu::load_replay_state(scope, request_.replay));
    TRY(check_no_game(state));
    if (state["state"].as_text() == "unavailable")
        return fail(std::string(state["reason"].as_text().value_or("replay_unavailable")));
    // The replay is open already: its state is taken as it is, nothing is downloaded or launched,
    // and `launched_` stays false.
    if (auto open = TRY(game.state(scope))) return *std::move(open);
    if (state["canDownload"].as_bool() == true) state = TRY(lcu::download_replay(scope, request_.replay, own.match));
    TRY(wait_for_download(scope, std::move(state)));
    return launch(scope, game);
}

// Asks the client once a second until the replay can be watched. A state that allows this from the
// start returns at once, without any of the checks in the loop.
Result<> ClipCapture::wait_for_download(const Scope& scope, Json state) {
    constexpr Duration longest = 15min, pause = 1s;
    const TimePoint begun = scope.clock().now();
    while (state["canWatch"].as_bool() != true) {
        TRY(scope.check());
        TRY(check_no_game(state));
        if (state["state"].as_text() == "incompatible") return fail("replay_incompatible");
        if (scope.clock().now() - begun >= longest) return fail("replay_download_timeout");
        // The download fills the share from 0.05 to 0.2: at 50 percent it is 0.05 + 0.15 * 50 /
        // 100 = 0.125. That stays below the 0.22 of the next step.
        report("preparing_replay", 0.05 + 0.15 * state["downloadProgress"].as_f64().value_or(0) / 100);
        TRY(scope.sleep(pause));
        state = TRY(lcu::load_replay_state(scope, request_.replay));
    }
    return {};
}

Result<ReplayState> ClipCapture::launch(const Scope& scope, const ReplayGame& game) {
    constexpr Duration longest = 120s, pause = 1s;
    TRY(scope.check());
    // Asked anew, as the wait may have lasted minutes; the result is dropped, and only a failure
    // matters.
    TRY(find_players_match(scope, request_.replay));
    // The download may have taken so long that the player is in his next match, or about to be. The client's replays
    // themselves say so only once the game runs.
    if (is_drafting_or_playing(bridge::current_gameflow_phase(request_.replay.link.bridge)))
        return fail("game_in_progress");
    // Set before the call, so that clean_up() also tries to stop a recording when watch_replay
    // fails halfway.
    launched_ = true;
    TRY(lcu::watch_replay(scope, request_.replay));
    report("waiting_for_api", 0.22);
    for (const TimePoint begun = scope.clock().now();;) {
        TRY(scope.check());
        // An empty state means that the game isn't ready yet, and the loop goes on; an error ends
        // the wait.
        if (auto open = TRY(game.state(scope))) return *std::move(open);
        if (scope.clock().now() - begun >= longest) return fail("replay_api_start_timeout");
        TRY(scope.sleep(pause));
    }
}

// Needs `before_`, which capture() sets beforehand.
Result<Json> ClipCapture::film(const Scope& scope, const ReplayGame& game) {
    const auto check_player_and_game = [&]() -> Result<> {
        TRY(scope.check());
        TRY(find_players_match(scope, request_.replay));
        return game.check_process(scope, before_->process);
    };
    TRY(check_player_and_game());
    const double length = before_->length();
    // If the replay doesn't tell its length, the wished end serves as the limit. A window from 100
    // to 130 is held against 1800 in a replay of that length, but against 130 when the length is
    // 0.
    request_.window = normalize_clip_window({.start = request_.window.start, .end = request_.window.end},
                                            length > 0 ? length : request_.window.end);
    // Comes before this clip's own folder is made, so that it can't be among those removed.
    remove_unfinished_clips(request_.clips_folder);
    std::error_code failed;
    std::filesystem::create_directories(request_.folder(), failed);
    if (failed) return fail("replay_clip_storage_unavailable");
    report("seeking", 0.25);
    // Filming moves the progress from 0.3 to 0.9: half the video gives 0.6.
    auto film = ClipRecorder(game.api(), request_.window).film(scope, request_.folder(), [&](double share) {
        report("recording_video", 0.3 + 0.6 * share);
    });
    if (!film && !scope.stopping() && lacks_room(request_.folder())) return fail("disk_full");
    const FilmedClip filmed = TRY(std::move(film));
    // Checked again after filming: if the player or the game's process has changed meanwhile, the
    // video isn't accepted.
    TRY(check_player_and_game());
    // A render state that can't be read becomes null here and doesn't cost the finished video.
    const Json after = game.api().get(scope, live_client::ReplayApi::render).value_or(Json());
    return describe_clip(request_, filmed, replay_vision(before_->render, after), scope.clock().unix_ms());
}

// With a known state, the game is restored to it. Without one there is only something to do if
// this job launched the game, and a failure to stop its recording is logged, not returned.
Result<> ClipCapture::clean_up(const Scope& scope, const ReplayGame& game) const {
    if (before_) return game.restore(scope, *before_);
    if (!launched_) return {};
    // It may be open by now, though not ready; nothing was changed in it.
    if (const auto stopped = game.stop_recording(scope); !stopped)
        log::warn(target, "replay capture startup cleanup could not confirm recording stopped",
                  {{"error", stopped.error().text()}});
    return {};
}

}
