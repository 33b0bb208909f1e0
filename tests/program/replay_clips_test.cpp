/*
 * Has the program film a scene of a finished match, with a scripted client that opens replays and
 * a scripted replay that takes the orders to film. The fixture prepares the client's answers, the
 * game's settings and the paths before a test starts the program. A job is then asked for and
 * followed by its status until it is completed, failed or cancelled. The tests also look at what
 * is left behind: the replay's settings, the files on disk and the requests that the client has
 * seen.
 */
#include <csignal>
#include <iostream>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "services/lcu/client_http.hpp"
#include "services/match_store/derived_products.hpp"
#include "support/client_matches.hpp"
#include "support/client_timeline.hpp"
#include "support/net/scripted_replay.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

// A match that is over is filmed from its replay.
namespace tarnivel::test {
namespace {

// The client's summoner, the match and the account in the store all go by this id, so that they
// belong together.
constexpr std::string_view player = "0a1b2c3d-4e5f-6071-8293-a4b5c6d7e8f9";
constexpr const char* metadata = "/lol-replays/v1/metadata/7001";
const Json signed_in = parsed(
    R"({"authSession":{"token":"t","user":"lena","authorityVerified":true,"authoritySource":"server_users_me"}})");
// How the client notes the request, without its body. Tests that look for one particular request
// add the body to it.
constexpr const char* watch = "POST /lol-replays/v1/rofls/7001/watch";

struct ReplayClips : CoachedMatch {
    ReplayClips() {
        // A drive z: that leads to the root, so a path on this machine can also be named as one of
        // a Windows program. The program is told of the folder by TARNIVEL_DRIVES.
        fs::create_directory(folder.path() / "drives");
        fs::create_directory_symlink("/", folder.path() / "drives/z:");
        client.answer("/lol-summoner/v1/current-summoner",
                      Json::object({{"puuid", player}, {"gameName", "Tester"}, {"tagLine", "EUW"}}));
        client.answer(lcu::resource::game_detail(7001), client_match(7001, player));
        client.answer("/lol-replays/v1/configuration",
                      parsed(R"({"isReplaysEnabled":true,"isReplaysForMatchHistoryEnabled":true,"isPatching":false,
                                 "isPlayingGame":false,"isPlayingReplay":false,"gameVersion":"16.18.1"})"));
        // The replay is already there in full; a test that needs it otherwise gives another
        // answer.
        client.answer(metadata, parsed(R"({"state":"watch","downloadProgress":100})"));
        client.answer("/lol-replays/v1/rofls/7001/watch", Json::object(), 200, "POST");
        client.answer("/lol-replays/v1/rofls/7001/download", Json::object(), 200, "POST");
        const fs::path config = client.folder() / "Config/game.cfg";
        // Already allowed, with a remark behind the value that the program has to cope with.
        replace_file(config, "[General]\r\nEnableReplayApi=1 ; for clips\r\n").value();
        // Written last, so that the client can be found only when all its answers are ready.
        client.write_lockfile();
    }
    // Runs while the profile's folder still exists, so the log of a failed test can be shown.
    ~ReplayClips() override {
        if (HasFailure()) std::cerr << read_file(profile.data_folder() / "logs/tarnivel.log").value_or("") << "\n";
    }

    // Comes before ask(), which names the scene that is stored here. The player's name on the page
    // shows that the program has got to know him.
    void wait_for_player(StartedProgram& program) const {
        program.wait_for_main_window();
        program.wait_until("main", "document.body?.innerText.includes('Tester')");
        const Json scenes = parsed(
            R"({"schemaVersion":"postgame_scene_manifest_v1","gameId":7001,"sourceCoverage":{},
                "scenes":[{"scene_id":"kill_01","start":100,"end":200,"game_time":150}]})");
        match_store::store_derived_product(
            account, 7001, match_store::product_of_itself("scene_manifest", "postgame_scene_manifest_v1", scenes))
            .value();
    }
    // Gives back the job, or the error as a mere text when none could be made.
    static Json ask(StartedProgram& program) {
        return program.invoke("main", "replay_clip_create",
                              parsed(R"({"payload":{"gameId":7001,"sceneId":"kill_01"}})"));
    }
    // With no states given it waits for the end. The three last states end the waiting in any
    // case, so a job that fails is reported at once with its text instead of using up the time.
    static Json wait_for(StartedProgram& program, const Json& job, std::initializer_list<std::string_view> states) {
        const Json which = Json::object({{"jobId", job["jobId"]}});
        Json now = job;
        EXPECT_TRUE(eventually([&] {
            now = program.invoke("main", "replay_clip_get_job", which);
            const std::string_view status = now["status"].as_text().value_or("");
            return one_of(status, {"completed", "failed", "cancelled"}) || one_of(status, states);
        })) << now.to_text();
        return now;
    }
    // The job of a clip that the game has been told to film
    Json film(StartedProgram& program) {
        // Orders of earlier jobs stay in the list, so the new one is known by the count having
        // grown. The status may change before the order arrives, so both are waited for.
        const std::size_t before = replay.ordered().size();
        Json job = ask(program);
        EXPECT_EQ(wait_for(program, job, {"recording_video"})["status"], "recording_video");
        EXPECT_TRUE(eventually([&] { return replay.ordered().size() > before; }));
        return job;
    }
    void begin_champion_select(StartedProgram& program) {
        client.update(lcu::resource::gameflow_phase, "ChampSelect");
        // Waits until the program itself knows of the phase; what the test does next has to happen
        // during it.
        ASSERT_TRUE(eventually(
            [&] { return program.invoke("main", "overlay_get_runtime_snapshot")["rawPhase"] == Json("ChampSelect"); }));
    }
    std::vector<fs::path> clip_files() const {
        std::vector<fs::path> files;
        std::error_code none;
        // The program may delete files while they are listed, so errors end the loop instead of
        // being thrown.
        for (fs::recursive_directory_iterator entry(profile.data_folder() / "data/raw/replay", none), end;
             !none && entry != end; entry.increment(none))
            if (entry.depth() >= 3) files.push_back(entry->path());
        return files;
    }
    // Compares with what the replay showed when the fixture was made, before any program had
    // touched it.
    void expect_untouched() const {
        EXPECT_EQ(replay.playback(), playback);
        EXPECT_EQ(replay.render(), render);
        EXPECT_EQ(replay.recording()["recording"], false);
    }

    // Set before a test starts its program, as members are made before the constructor's body
    // runs.
    Variable drives{"TARNIVEL_DRIVES", (folder.path() / "drives").string()};
    Variable appdata{"APPDATA", profile.data_folder().parent_path().string()};
    const std::string account = fmt::format("riot:{}", player);
    ScriptedReplay replay{game, 7001};
    // Has to stand after replay, since members are made in this order and these are read from it.
    const Json playback = replay.playback(), render = replay.render();
};

TEST_F(ReplayClips, AreFilmedKeptAndFoundAgain) {
    StartedProgram program = start(signed_in);
    wait_for_player(program);
    const Json job = ask(program);
    ASSERT_EQ(job["status"], "preparing_replay") << job.to_text();
    // The first job isn't over, so a second one is refused.
    EXPECT_EQ(ask(program), "replay_clip_job_busy");
    // The replay opens only after the program has asked the client for it, as it would in earnest.
    ASSERT_TRUE(client.wait_for(watch + std::string(R"( {"componentType":"replay-button_match-history"})")));
    replay.open();
    const Json done = wait_for(program, job, {});
    ASSERT_EQ(done["status"], "completed") << done.to_text();

    ASSERT_EQ(replay.ordered().size(), 1u);
    const Json order = replay.ordered()[0];
    // The clip takes 22.5 seconds on either side of the scene's game_time: 150 - 22.5 = 127.5 and
    // 150 + 22.5 = 172.5. That is less than the whole scene, which goes from 100 to 200.
    EXPECT_EQ(order["startTime"], 127.5);
    EXPECT_EQ(order["endTime"], 172.5);
    EXPECT_EQ(order["width"], 1920);
    EXPECT_TRUE(order["path"].as_text().value_or("").starts_with("Z:\\")) << "the game is a Windows program";
    expect_untouched();

    const Json clip = done["clip"];
    EXPECT_EQ(clip["visionMode"], "spectator_omniscient");
    EXPECT_TRUE(clip["fileUrl"].is_text()) << clip.to_text();
    const Json named = Json::object({{"payload", Json::object({{"gameId", "7001"},
                                                               {"sceneId", "kill_01"},
                                                               {"clipId", clip["clipId"]},
                                                               {"retentionState", "user_kept"}})}});
    EXPECT_EQ(program.invoke("main", "replay_clip_verify", named)["container"], "webm");
    EXPECT_EQ(program.invoke("main", "replay_clip_set_retention", named)["protectedArtifacts"], 2);
    // Read from the store and not from an answer, so it shows that the clip was written into the
    // scene itself.
    const Json scenes = match_store::read_derived_product(account, 7001, "scene_manifest").value().value();
    EXPECT_EQ(scenes["scenes"][0]["clips"][0]["retentionState"], "user_kept");
    EXPECT_EQ(scenes["scenes"][0]["asset_state"], "video_ready");

    // The export waits for a dialog, so the script returns at once and the answer is put into
    // window.saved later. Setting it to null here comes in time, because a promise's answer never
    // arrives before the running script is done.
    program.evaluate("main", fmt::format("tarnivel.invoke('replay_clip_export', {}).then((answer) => (saved = answer)),"
                                         " window.saved = null, true",
                                         named.to_text()));
    Json saved;
    constexpr unsigned long enter = 0xFF0D;
    // Nobody knows when the dialog appears, so Enter is pressed again in each round until there is
    // an answer.
    ASSERT_TRUE(eventually([&] {
        display.press_key(enter);
        display.release_key(enter);
        saved = program.evaluate("main", "saved");
        return !saved.is_null();
    })) << "the player answers the dialog";
    const fs::path copy = saved["path"].as_text().value_or("");
    EXPECT_EQ(file_sha256_hex(copy).value(), clip["sha256"]) << saved.to_text();
    EXPECT_TRUE(copy.filename().string().starts_with("tarnivel-7001-kill_01_")) << copy;
    // The test only confirms the folder that the dialog proposes, so it clears away the copy
    // itself.
    fs::remove(copy);
}

// On the page of a match that wasn't recorded, by somebody whose game doesn't allow it yet.
TEST_F(ReplayClips, AreMadeWithThreeClicksAndPlay) {
    const fs::path config = client.folder() / "Config/game.cfg";
    // Replaces the fixture's settings with some that lack EnableReplayApi, so the page has to ask
    // first.
    replace_file(config, "[General]\r\nWindowMode=2\r\n").value();
    client.answer("/lol-match-history/v1/game-timelines/7001",
                  client_timeline(30, {{254'000, champion_kill(1, 6)}, {600'000, champion_kill(6, 1)}}));
    const auto open_scene = [](StartedProgram& program) {
        program.wait_for_main_window();
        program.evaluate("main", "location.hash = '#/matches/7001/scenes'");
        program.wait_until("main", "(line => line && (line.click(), true))(document.querySelector('.scene-words'))");
    };
    const auto click = [](StartedProgram& program, std::string_view text) {
        program.wait_until("main", fmt::format("(found => found && (found.click(), true))([...document."
                                               "querySelectorAll('button')].find((one) => one.innerText === '{}'))",
                                               text));
    };
    // From 3 on, the browser has enough of the video to play on from where it stands.
    constexpr const char* plays = "document.querySelector('.job video')?.readyState >= 3";
    Json settings = signed_in;
    settings.set("clientLocale", "en-US");
    {
        // The block ends the first program before the second one starts, so what the second shows
        // must have been kept on disk.
        StartedProgram program = start(settings);
        open_scene(program);
        click(program, "Film this scene");
        click(program, "Change it");
        ASSERT_TRUE(client.wait_for(watch + std::string(R"( {"componentType":"replay-button_match-history"})")));
        // The new line is added at the end, with the line ends that the file had, and the player's
        // own setting stays. It is there by the time the replay is asked for.
        EXPECT_EQ(read_file(config).value(), "[General]\r\nWindowMode=2\r\nEnableReplayApi=1\r\n");
        replay.open(1);
        program.wait_until("main", plays);
        click(program, "Keep it");
        program.wait_until("main", "document.body.innerText.includes('This video stays for good.')");
    }
    StartedProgram again = start(settings);
    open_scene(again);
    again.wait_until("main", plays);
    again.wait_until("main", "document.body.innerText.includes('This video stays for good.')");
}

TEST_F(ReplayClips, LeaveTheReplayAsItWasWhenTheyAreCancelled) {
    // Already open, so the program has no need to ask the client for it, which is checked further
    // down.
    replay.open();
    // The filming doesn't end by itself, so it can be over only because it was stopped.
    replay.film_for_ever();
    StartedProgram program = start(signed_in);
    wait_for_player(program);
    const Json job = film(program);
    EXPECT_EQ(clip_files().size(), 2u) << "the folder and its video";
    EXPECT_EQ(program.invoke("main", "replay_clip_cancel", Json::object({{"jobId", job["jobId"]}}))["status"],
              "cancelling");
    // The first answer says only that it is being cancelled. What is left behind is looked at
    // after the job has ended.
    EXPECT_EQ(wait_for(program, job, {})["errorCode"], "replay_clip_cancelled");
    expect_untouched();
    EXPECT_EQ(clip_files().size(), 0u);
    EXPECT_EQ(client.times_seen(watch), 0);

    // The program ends.
    film(program);
    ::kill(static_cast<pid_t>(program.process().pid()), SIGTERM);
    // The replay is put back and the files are removed on the way out, so the checks wait until
    // the process is gone.
    program.wait_for_end();
    expect_untouched();
    EXPECT_EQ(clip_files().size(), 0u);
}

TEST_F(ReplayClips, GoOnWhenAMatchBegins) {
    StartedProgram program = start(signed_in);
    wait_for_player(program);
    const Json job = ask(program);
    // By now the client has been asked for the replay. That is the difference from the test below,
    // in which champion select comes first.
    ASSERT_TRUE(client.wait_for(watch + std::string(R"( {"componentType":"replay-button_match-history"})")));
    begin_champion_select(program);
    replay.open();
    EXPECT_EQ(wait_for(program, job, {})["status"], "completed");
    expect_untouched();
}

TEST_F(ReplayClips, NeverOpenTheGameOverAMatch) {
    client.answer(metadata, parsed(R"({"state":"downloading","downloadProgress":40})"));
    StartedProgram program = start(signed_in);
    wait_for_player(program);
    const Json job = ask(program);
    // This progress belongs to a download of 40 per cent, so the program has seen it and is
    // waiting for the rest.
    ASSERT_TRUE(eventually([&] {
        return program.invoke("main", "replay_clip_get_job", Json::object({{"jobId", job["jobId"]}}))["progress"] ==
               Json(0.11);
    }));
    begin_champion_select(program);
    // The download is complete only once champion select is known, so the job gets to the point of
    // opening the game during it, and ends there.
    client.answer(metadata, parsed(R"({"state":"watch","downloadProgress":100})"));
    EXPECT_EQ(wait_for(program, job, {})["errorCode"], "game_in_progress");
    // The error alone wouldn't show that the client was never asked, so all its requests are
    // searched, whatever their body.
    for (const std::string& seen : client.seen()) EXPECT_FALSE(seen.starts_with(watch)) << seen;
}

}
}
