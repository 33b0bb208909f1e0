/*
 * Runs the moments job against a made match and checks which moments it stores, with what clip
 * bounds and track pack, and when it stores none. The fixture ends a match, records consent, ties
 * game time, video time and wall time together in a clock, then writes the session's files and two
 * live pictures of a reminder. The tests call run() and read the result back through stored(). The
 * expected times follow from the reminder's picture at 120 s and the kill at 125 s.
 */
#include "services/recording/moments/moments_job.hpp"
#include "services/recording/moments/moment_store.hpp"
#include "services/recording/running_recorder.hpp"
#include "support/recording/made_video.hpp"

namespace tarnivel::recording {
namespace {

// A match of which 40 seconds were recorded, from its second 100 on. At 120 a reminder spoke of the enemy jungler in
// the middle, and at 125 the player killed him there.
struct MomentsOfAMatch : RunningRecorder {
    static void SetUpTestSuite() {
        // The video is made once for the suite, and write_documents() copies it into the session
        // folder of each test. Its 40 seconds are the span of the clock anchors.
        test::make_recorded_video(video().path() / "video.mp4", 40, "testsrc=s=64x36:r=10");
    }
    static const test::TemporaryFolder& video() {
        static const test::TemporaryFolder made;
        return made;
    }

    MomentsOfAMatch() {
        end_match();
        // The stored time must equal the 1000 in job.consent, or the job keeps nothing.
        EXPECT_TRUE(settings.store_setting_value(moments_consent_setting(job.owner), 1000));
        // Anchors lie five seconds apart on three clocks. For i = 4 the game time is 120'000 ms,
        // the video time 20 s and the wall time 1'020'000 ms, which is when the first live picture
        // is taken.
        for (std::uint64_t i = 0; i <= 8; ++i) {
            const ClockAnchor anchor{(100 + 5 * i) * 1000, 5.0 * static_cast<double>(i), 1'000'000 + 5000 * i, 100, 0};
            // Nine anchors give eight calibrated stretches without a gap. A stretch is added
            // before its anchor is, because back() must still be the previous one.
            if (!job.clock.anchors.empty()) {
                const ClockAnchor& before = job.clock.anchors.back();
                job.clock.calibrated.push_back(
                    {before.game_time_ms, anchor.game_time_ms, before.media_time_sec, anchor.media_time_sec, 100, 0});
            }
            job.clock.anchors.push_back(anchor);
        }
        // These steps are void functions of their own because ASSERT_TRUE returns from the
        // function it stands in, which a constructor does not allow. A failure there ends only the
        // helper.
        write_documents();
        show_reminder();
    }

    void write_documents() {
        Json players = Json::array(), official = Json::array();
        constexpr const char* positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
        // Participants 1 to 5 are team 100 and 6 to 10 are team 200. Number 7 has i = 6 and so is
        // the JUNGLE of team 200, the victim in the timeline below, while the killer, number 1, is
        // the player "me".
        for (int i = 0; i < 10; ++i) {
            players.push(parsed(R"({"isBot": false})"));
            official.push(Json::object(
                {{"participantId", i + 1}, {"teamId", i < 5 ? 100 : 200}, {"teamPosition", positions[i % 5]}}));
        }
        Json manifest = parsed(R"({"accountKey": "riot:me", "lifecycleStatus": "finished", "gameId": 7001})");
        manifest.set("userScopeKey", settings::current_user_scope_key());
        manifest.set("sessionId", job.session);
        manifest.set("startedAtUnixMs", job.started_at_ms);
        manifest.set("researchVisualClock", visual_clock_record(job.clock));
        Json evidence = parsed(R"({"schemaVersion": "recording_official_archive_v1", "accountKey": "riot:me",
            "gameId": 7001, "detailAvailable": true, "detailSource": "sgp", "detail": {"gameId": 7001,
            "gameDuration": 1800, "queueId": 420, "mapId": 11, "gameMode": "CLASSIC",
            "participantIdentities": [{"participantId": 1, "player": {"puuid": "me"}}]},
            "timeline": {"frames": [{"timestamp": 120000, "events": [{"type": "CHAMPION_KILL", "timestamp": 125000,
                "position": {"x": 6000, "y": 6000}, "killerId": 1, "victimId": 7}]}]}})");
        evidence.set("userScopeKey", settings::current_user_scope_key());
        evidence.member("detail").set("participants", std::move(official));
        Json sample = parsed(R"({"gameId": 7001, "allGameData": {}, "replayContext":
            {"identity": {"gameId": 7001}, "lcu": {"matchContext": {"focus": {"puuid": "me"}}}}})");
        sample.member("allGameData").set("allPlayers", std::move(players));

        ASSERT_TRUE(replace_json(job.folder / session_files::manifest, manifest));
        ASSERT_TRUE(replace_json(job.folder / session_files::official_evidence, evidence));
        ASSERT_TRUE(append_line(job.folder / session_files::samples, sample.to_text()));
        fs::create_directories(job.folder / session_files::scenes);
        fs::copy_file(video().path() / "video.mp4", job.folder / session_files::scenes / playback_file_name);
        // The reminder fired at 119 s, one second before its first picture. Its fireId and ruleId
        // must be those of the live key in show_reminder().
        Json fired = parsed(R"({"schemaVersion": "coach_reminder_fired_v1", "gameId": 7001, "gameTimeMs": 119000,
            "fireId": "f", "ruleId": "r", "surfaceAdmitted": true, "clipTarget": "mid",
            "delivery": {"showText": true, "speak": false}})");
        fired.set("recordingSessionId", job.session);
        ASSERT_TRUE(append_line(job.folder / session_files::decision_events, fired.to_text()));
    }

    // The live entry is added and given its rule before taking() is asked for it, and each picture
    // is set as pending before confirm_frame() is called for the same time.
    void show_reminder() {
        const LiveMomentKey key{"f", "r"};
        job.live.add(key, Json(), 1'019'000);
        job.live.keep_rule(key, parsed(R"({"id": "r"})"));
        for (const std::uint64_t time : {1'020'000, 1'020'500}) {
            LiveMoment* moment = job.live.taking(key, time);
            // Both pictures have the same bytes, half a second apart, so the pack can be checked
            // for one image that two frames refer to.
            moment->pending =
                LiveFrame{std::make_shared<const std::string>("picture"), time, {0.1, 0.2, 0.3, 0.1}, time};
            ASSERT_TRUE(job.live.confirm_frame(*moment, Json::object({{"tick", time}}), time));
        }
    }

    std::vector<StoredMoment> stored() const { return list_stored_moments(std::array{root()}, job.owner); }
    void run() { run_moments_job(recorder(), job, Scope(clock)); }

    // This is initialized after the base and before the constructor's body, so root() and settings
    // can be used here and the body can fill in the clock.
    MomentsJob job{.folder = root() / "game_7001_razu_razerudu",
                   .session = "game_7001_razu_razerudu",
                   .game_id = 7001,
                   .started_at_ms = 5000,
                   .owner = moments_owner_key(settings).value(),
                   .consent = {true, 1000},
                   .game_audio = true};
};

TEST_F(MomentsOfAMatch, AReminderThatAFightFollowedOnIsKeptWithAllThatItsClipNeeds) {
    *recorder().rule_packer.lock() = [](const Json& rule) { return Json::object({{"rules", Json::array({rule})}}); };
    run();
    const auto moments = stored();
    ASSERT_EQ(moments.size(), 1u);
    const Moment& moment = moments[0].moment;
    EXPECT_EQ(moment.at, 120'000u);
    EXPECT_EQ(moment.kind, "cover");
    // The first picture lies at video second 20 and the kill at 25. The clip begins 8 s before the
    // one and ends 4 s after the other: 20 - 8 = 12 and 25 + 4 = 29.
    EXPECT_NEAR(moment.start, 12, 0.01);
    EXPECT_NEAR(moment.end, 29, 0.01);
    ASSERT_TRUE(moment.outcome);
    EXPECT_EQ(moment.outcome->kills, 1);
    EXPECT_NEAR(moment.outcome->cue_sec, 8, 0.01);
    EXPECT_EQ(moment.share["rules"][0]["id"], "r");
    EXPECT_TRUE(waits_for_clip(moments[0]));
    EXPECT_TRUE(moment_item(moments[0], job.owner)["url"].is_text());

    const Json pack = read_json(moment_tracks_pack_path(moments[0].folder, moment)).value();
    EXPECT_EQ(pack["gameAudio"], true);
    EXPECT_EQ(pack["images"], parsed(R"(["picture"])"));
    ASSERT_EQ(pack["frames"].size(), 2u);
    // Frame times count from the start of the clip. The second picture was taken at video second
    // 20.5, and 20.5 - 12 = 8.5.
    EXPECT_NEAR(pack["frames"][1]["at"].as_f64().value(), 8.5, 0.01);
    EXPECT_EQ(pack["frames"][1]["image"], 0);

    run();
    EXPECT_EQ(stored().size(), 1u) << "the same few seconds again";
}

// Each case changes one thing, runs the job and changes it back. The run at the end keeps one
// moment, which shows that the earlier ones kept none because of the change and not because the
// fixture lacked something.
TEST_F(MomentsOfAMatch, NothingIsKeptWhileSomethingElseMatters) {
    struct Case {
        const char* name;
        std::function<void()> change, back;
    };
    // Consent is known by its time. Storing 0 withdraws it, and 2000 differs from the 1000 in the
    // job, so consent given anew does not cover a job made under the older one.
    const auto consent = [&](std::uint64_t since) {
        EXPECT_TRUE(settings.store_setting_value(moments_consent_setting(job.owner), since));
    };
    const Case cases[] = {
        {"the next match", [&] { begin_match(7002); }, [&] { end_match(); }},
        {"a recording", [&] { recorder().state.lock()->session = std::make_shared<const RecordingSession>(); },
         [&] { recorder().state.lock()->session.reset(); }},
        {"withdrawn", [&] { consent(0); }, [&] { consent(1000); }},
        {"given anew", [&] { consent(2000); }, [&] { consent(1000); }},
        {"another account", [] { settings::set_current_account_puuid("other"); },
         [] { settings::set_current_account_puuid("me"); }},
        {"the end of the program", [&] { recorder().ending = true; }, [&] { recorder().ending = false; }},
        {"no official record", [&] { fs::rename(job.folder / session_files::official_evidence, job.folder / "x"); },
         [&] { fs::rename(job.folder / "x", job.folder / session_files::official_evidence); }},
    };
    for (const Case& c : cases) {
        c.change();
        run();
        EXPECT_TRUE(stored().empty()) << c.name;
        c.back();
    }
    run();
    EXPECT_EQ(stored().size(), 1u);
}

// Twelve older moments are stored before each run. Without clips they give way to the new one, and
// with clips the count stays at twelve.
TEST_F(MomentsOfAMatch, MomentsThatShowNothingAnyMoreMakeRoom) {
    const fs::path own = moments_directory(root(), job.owner, MissingFolder::create).value();
    const auto fill = [&](bool with_clip) {
        for (int i = 0; i < 12; ++i) {
            const Moment old{.id = fmt::format("{:032}", i),
                             .session = "game_1_razu_razerudu",
                             .game = 1,
                             .at = 1,
                             .end = 20,
                             .standalone = with_clip};
            ASSERT_TRUE(save_moment({own, old}));
            if (!with_clip) continue;
            ASSERT_TRUE(replace_file(moment_clip_path(own, old), "clip"));
        }
    };
    fill(false);
    run();
    ASSERT_EQ(stored().size(), 1u);
    EXPECT_EQ(stored()[0].moment.game, 7001);

    ASSERT_TRUE(remove_moment(stored()[0]));
    fill(true);
    run();
    EXPECT_EQ(stored().size(), 12u) << "these are the player's to delete";
}

}
}
