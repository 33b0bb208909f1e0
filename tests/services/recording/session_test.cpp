#include <gmock/gmock.h>
#include <sys/stat.h>
#include <fstream>
#include <future>
#include <numeric>
#include "base/core/hashing.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/lookup/open_recordings.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/running_recorder.hpp"
#include "services/recording/session/notices.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "services/recording/storage/stored_recordings.hpp"
#include "services/recording/video/video_clock.hpp"
#include "support/flush_watch.hpp"
#include "support/full_disk.hpp"
#include "support/patience.hpp"
#include "support/recording/made_video.hpp"
#include "support/recording/older_files.hpp"
#include "support/recording/scripted_video.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

std::vector<std::uint64_t> numbers(const std::vector<Json>& samples) {
    std::vector<std::uint64_t> found;
    for (const Json& sample : samples) found.push_back(sample["sampleIndex"].as_u64().value());
    return found;
}

TEST_F(RunningRecorder, KeepsAMatchFromItsBeginningToItsEnd) {
    play_on(5);
    ASSERT_THAT(folders(), SizeIs(1));
    const fs::path recording = folders().front();
    EXPECT_THAT(recording.filename().string(), HasSubstr("game_7001_telemetry_"));
    EXPECT_EQ(status(), "telemetry_only");
    EXPECT_EQ(manifest(recording)["lifecycleStatus"], Json("recording"));
    EXPECT_TRUE(is_recording_open(recording));

    end_match();
    ASSERT_TRUE(tick());
    const Json ended = manifest(recording);
    EXPECT_EQ(ended["lifecycleStatus"], Json("finished"));
    EXPECT_EQ(ended["stopReason"], Json("phase-exit"));
    EXPECT_EQ(ended["truncated"], Json(false));
    EXPECT_EQ(ended["queueId"], Json(420));
    const auto kept = samples(recording);
    EXPECT_EQ(ended["sampleCount"], Json(kept.size()));
    EXPECT_THAT(numbers(kept), ElementsAre(1, 2)) << "one every four seconds while nothing happens";
    EXPECT_EQ(kept[0].at_pointer("/timeV2/segmentReason"), Json("session_start"));
    EXPECT_EQ(kept[1].at_pointer("/timeV2/segmentReason"), Json("continuous_sample"));
    EXPECT_FALSE(is_recording_open(recording)) << "it can be found at once, not only after a restart";
    EXPECT_EQ(last_completed_recording(root())["stopReason"], Json("phase-exit"));
}

TEST_F(RunningRecorder, ABeatThatIsHeardLateCostsNoSample) {
    constexpr int tasks_at_rest = 3;
    runtime.start();
    ASSERT_TRUE(clock.wait_for_sleepers(tasks_at_rest));
    for (const Duration later : {1000ms, 1000ms, 1000ms, 1005ms, 995ms, 1000ms, 1000ms, 1000ms}) {
        clock.advance(later);
        ASSERT_TRUE(clock.wait_for_sleepers(tasks_at_rest));
    }
    EXPECT_THAT(numbers(samples(folders().front())), ElementsAre(1, 2, 3)) << "one every four seconds";
}

TEST_F(RunningRecorder, NoSampleWaitsForABusyDisk) {
    play_on(1);
    const Json flushed = test::flushed_by_first_thread();
    play_on(12);
    EXPECT_EQ(test::flushed_by_first_thread(), flushed);
    EXPECT_GE(manifest(folders().front())["sampleCount"].as_u64(), 3u) << "the documents follow";
}

TEST_F(RunningRecorder, SaysWhyNothingIsRecorded) {
    struct Case {
        const char* name;
        std::function<void()> change;
        const char* status;
    };
    const Case cases[] = {
        {"signed out", [&] { settings.commit_setting_value("authSession", {}).value(); }, "auth_required"},
        {"switched off",
         [&] {
             settings.commit_setting_value("authSession", parsed(R"({"token": "t"})")).value();
             settings.commit_setting_value("recordingPreferences", parsed(R"({"telemetryEnabled": false})")).value();
         },
         "disabled"},
        {"nobody is known to play",
         [&] {
             settings.commit_setting_value("recordingPreferences", Json::object()).value();
             settings::set_current_account_puuid("");
         },
         "waiting_for_identity"},
        {"on another map",
         [&] {
             settings::set_current_account_puuid("me");
             Json match = test::story_at(200);
             match.member("gameData").set("mapNumber", 12);
             http.answer("GET https://127.0.0.1:2999/liveclientdata/allgamedata", match);
         },
         "telemetry_waiting_for_supported_map"},
        {"no match", [&] { end_match(); }, "idle"},
    };
    for (const Case& c : cases) {
        c.change();
        EXPECT_TRUE(tick()) << c.name;
        EXPECT_EQ(status(), c.status) << c.name;
    }
    EXPECT_THAT(folders(), IsEmpty());
}

TEST_F(RunningRecorder, EndsWhenSomethingElseIsWantedOrSomebodyElsePlays) {
    struct Case {
        std::function<void()> change;
        const char* reason;
    };
    const Case cases[] = {
        {[&] { settings.commit_setting_value("authSession", {}).value(); }, "auth_required"},
        {[&] {
             settings.commit_setting_value("recordingPreferences", parsed(R"({"telemetryEnabled": false})")).value();
         },
         "disabled"},
        {[&] { settings::set_current_account_puuid("somebody else"); }, "account_binding_changed"},
        {[&] { settings::set_current_user_scope("somebody else"); }, "account_binding_changed"},
    };
    for (const Case& c : cases) {
        settings.commit_setting_value("authSession", parsed(R"({"token": "t", "user": "lena"})")).value();
        settings.commit_setting_value("recordingPreferences", Json::object()).value();
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("me");
        play_on(3);
        const fs::path recording = recorder().session().value().folder;
        c.change();
        EXPECT_TRUE(tick());
        EXPECT_EQ(manifest(recording)["stopReason"], Json(c.reason));
        EXPECT_EQ(manifest(recording)["accountKey"], Json("riot:me"));
        EXPECT_EQ(manifest(recording)["truncated"], Json(true));
    }
}

TEST_F(RunningRecorder, ACreationThatFailsLeavesNoFolder) {
    {
        const test::FullDisk disk(0);
        for (int i = 0; i < 3; ++i) EXPECT_FALSE(tick());
    }
    EXPECT_THAT(folders(), IsEmpty());
    play_on(1);
    EXPECT_THAT(folders(), SizeIs(1));
}

TEST_F(RunningRecorder, ANoticeThatFindsNoRoomIsWrittenLater) {
    {
        const test::FullDisk disk(0);
        raise_notice(recorder(), settings::RecordingNotice::low_disk);
        EXPECT_FALSE(tick());
    }
    EXPECT_EQ(settings.document()["recordingDefaultOn"]["diskNotice"], Json("lowDisk"));
    EXPECT_FALSE(fs::exists(settings.path()));
    play_on(1);
    EXPECT_EQ(read_json(settings.path()).value()["recordingDefaultOn"]["diskNotice"], Json("lowDisk"));
}

TEST_F(RunningRecorder, AFullDiskCostsNothingButWhatWouldHaveBeenWritten) {
    play_on(1);
    const fs::path recording = folders().front();
    {
        const test::FullDisk disk(fs::file_size(recording / session_files::samples) + 50);
        play(201);
        for (int i = 0; i < 10; ++i) static_cast<void>(tick());
    }
    play_on(10);
    const auto kept = numbers(samples(recording));
    std::vector<std::uint64_t> expected(kept.size());
    std::iota(expected.begin(), expected.end(), 1);
    EXPECT_EQ(kept, expected);
    EXPECT_THAT(kept, SizeIs(testing::Ge(3)));
    EXPECT_THAT(folders(), SizeIs(1));
}

TEST_F(RunningRecorder, AWrittenSampleCountsEvenWhenTheRestFails) {
    play_on(3);
    const fs::path recording = folders().front();
    // A folder of that name can't be replaced by a document.
    fs::remove(recording / session_files::scene_index);
    fs::create_directories(recording / session_files::scene_index / "full");
    play(204);
    for (int i = 0; i < 4; ++i) static_cast<void>(tick());
    EXPECT_EQ(recorder().session()->sample_count, 2u);
    fs::remove_all(recording / session_files::scene_index);
    play_on(4);
    std::vector<std::uint64_t> expected(samples(recording).size());
    std::iota(expected.begin(), expected.end(), 1);
    EXPECT_EQ(numbers(samples(recording)), expected);
    EXPECT_THAT(expected, SizeIs(testing::Ge(3)));
}

TEST_F(RunningRecorder, DecisionsAreCountedWhileSamplesAreTaken) {
    play_on(1);
    const auto decide = [&](const char* signature) {
        runtime.append_runtime_decision_event(
            Json::object({{"_recording", Json::object({{"dedupeMode", "semantic_transition"},
                                                       {"dedupeChannel", "lane"},
                                                       {"semanticSignature", signature}})}}));
    };
    decide("a");
    decide("a");
    play_on(4);
    decide("b");
    runtime.record_coach_note(Json::object({{"match_id", "x"}}));
    runtime.record_coach_note(Json::array());
    const fs::path recording = folders().front();
    ASSERT_TRUE(runtime.shut_down(Scope().within(test::patience), "exit"));

    std::istringstream events(read_file(recording / session_files::decision_events).value());
    std::vector<std::uint64_t> sequence;
    for (std::string line; std::getline(events, line);) {
        const Json event = parsed(line);
        sequence.push_back(event["sequenceNo"].as_u64().value());
        EXPECT_FALSE(event.contains("_recording"));
    }
    EXPECT_THAT(sequence, ElementsAre(1, 2));
    EXPECT_EQ(read_json(recording / session_files::coach_notes)->at_pointer("/match_id"),
              Json(recording.filename().string()));
    EXPECT_EQ(manifest(recording)["runtimeDecisionEventCount"], Json(2));
    EXPECT_EQ(manifest(recording)["stopReason"], Json("exit"));
}

TEST_F(RunningRecorder, TheLastDocumentsAreWrittenWhenAllElseIs) {
    play_on(1);
    const fs::path recording = folders().front(), events = recording / session_files::decision_events;
    ASSERT_EQ(::mkfifo(events.c_str(), 0600), 0);  // who writes it waits for a reader
    runtime.append_runtime_decision_event(Json::object({{"action", "recall"}}));
    auto ended =
        std::async(std::launch::async, [&] { return runtime.shut_down(Scope().within(test::patience), "exit"); });
    ended.wait_for(100ms);  // long enough to write them too early
    EXPECT_EQ(manifest(recording)["lifecycleStatus"], Json("recording"));
    std::string line;
    std::getline(std::ifstream(events), line);
    EXPECT_EQ(parsed(line)["action"], Json("recall"));
    EXPECT_TRUE(ended.get());
    EXPECT_EQ(manifest(recording)["lifecycleStatus"], Json("finished"));
}

// A copy of the recording, as a killed program leaves it
fs::path leave_interrupted(const fs::path& recording) {
    fs::path left = recording.parent_path() / "game_6_razu_razerudu";
    fs::copy(recording, left, fs::copy_options::recursive);
    Json stored = read_json(left / session_files::manifest).value();
    stored.set("gameId", 6);
    stored.set("sessionMode", "recording");
    stored.member("playbackVideo").set("status", "recording");
    stored.member("playbackVideo").set("frame_count", 9);
    stored.member("playbackVideo").set("audio", true);
    replace_json(left / session_files::manifest, stored).value();
    std::ofstream(left / session_files::samples, std::ios::app) << "{}\n";
    fs::create_directories(left / "scenes");
    std::ofstream(left / "scenes" / partial_playback_file_name) << "video";
    return left;
}

TEST_F(RunningRecorder, FinishesWhatWasInterrupted) {
    play_on(5);
    const fs::path recording = folders().front(), left = leave_interrupted(recording);
    const fs::path scenes = left / session_files::scenes, partial = scenes / partial_playback_file_name;
    test::make_recorded_video(partial, 4);
    test::cut_off(partial);
    VideoClock times;
    times.anchors = {{10'000, 0.5, 500, 5, 0}, {11'000, 1.5, 1500, 5, 0}, {14'000, 4.5, 4500, 5, 0}};
    times.calibrated = {{10'000, 11'000, 0.5, 1.5, 5, 0}, {11'000, 14'000, 1.5, 4.5, 5, 0}};
    Json stored = manifest(left);
    stored.set("researchVisualClock", visual_clock_record(times));
    replace_json(left / session_files::manifest, stored).value();
    test::make_older(left, 3);
    const auto age = read_stored_session(root(), left).modified_ms;

    end_match();
    ASSERT_TRUE(tick());
    {
        const std::ofstream its_old_worker(partial, std::ios::app);
        finish_interrupted();
        EXPECT_EQ(manifest(left)["lifecycleStatus"], Json("recording"));
    }
    clock.advance(61s);
    finish_interrupted();
    const Json finished = manifest(left);
    EXPECT_EQ(finished["lifecycleStatus"], Json("finished"));
    EXPECT_EQ(finished["stopReason"], Json("interrupted"));
    EXPECT_EQ(finished["truncated"], Json(true));
    EXPECT_EQ(finished["sampleCount"], Json(samples(recording).size() + 1));
    EXPECT_EQ(finished.at_pointer("/playbackVideo/ready"), Json(true));
    EXPECT_EQ(finished.at_pointer("/playbackVideo/audio"), Json(true));
    const auto video = recorder::validate_playback_mp4(scenes / playback_file_name);
    ASSERT_TRUE(video);
    EXPECT_TRUE(verify_visual_clock_record(finished["researchVisualClock"], video->duration_seconds));
    EXPECT_EQ(finished.at_pointer("/researchVisualIntegrity/file_sha256"),
              Json(file_sha256_hex(scenes / playback_file_name).value()));
    const Json index = read_json(root() / source_index_name).value();
    EXPECT_EQ(index["sessions"][left.filename().string()]["videoReady"], Json(true));
    EXPECT_EQ(manifest(recording)["stopReason"], Json("phase-exit")) << "what ended as it should is left alone";
    EXPECT_EQ(read_stored_session(root(), left).modified_ms, age + 1) << "as old as its match";
    EXPECT_EQ(last_completed_recording(root())["stopReason"], Json("phase-exit"));
}

TEST_F(RunningRecorder, AnInterruptedRecordingWithoutVideoIsFinishedToo) {
    play_on(5);
    const fs::path left = leave_interrupted(folders().front());
    Json stored = manifest(left);
    stored.set("sessionMode", "telemetry_only");
    replace_json(left / session_files::manifest, stored).value();
    end_match();
    ASSERT_TRUE(tick());
    finish_interrupted();
    EXPECT_EQ(manifest(left)["lifecycleStatus"], Json("finished")) << "although its partial video is none";
    EXPECT_EQ(manifest(left).at_pointer("/playbackVideo/ready"), Json(false));
    EXPECT_EQ(read_json(left / session_files::scene_index).value()["capture_status"], Json("telemetry_only"));
}

TEST_F(RunningRecorder, WhatCouldNotBeWrittenAtTheEndIsFinishedLater) {
    play_on(5);
    const fs::path recording = folders().front(), scenes = recording / session_files::scene_index;
    // A folder of that name can't be replaced by a document.
    fs::rename(scenes, recording / "aside");
    fs::create_directories(scenes / "full");
    end_match();
    EXPECT_FALSE(tick());
    EXPECT_EQ(manifest(recording)["stopReason"], Json("phase-exit"));
    fs::remove_all(scenes);
    fs::rename(recording / "aside", scenes);

    finish_interrupted();
    EXPECT_EQ(manifest(recording)["lifecycleStatus"], Json("finished"));
    EXPECT_EQ(read_json(scenes).value()["stop_reason"], Json("interrupted"));
    EXPECT_EQ(last_completed_recording(root())["sampleCount"], Json(samples(recording).size()));
}

// Clean-up begins while it makes a video playable.
struct DisturbedVideoRecorder : test::ScriptedVideoRecorder {
    Result<bool> publish_interrupted(const fs::path& partial, const fs::path& file) override {
        clean_up = std::async(std::launch::async, [] {
            return run_storage_maintenance(Json::object({{"maxBytes", 1}}), "");
        });
        clean_up.wait_for(200ms);  // long enough to do harm, if it could
        return ScriptedVideoRecorder::publish_interrupted(partial, file);
    }
    std::future<Json> clean_up;
};

TEST_F(RunningRecorder, CleanUpAndFinishingWaitForEachOther) {
    play_on(5);
    const fs::path left = leave_interrupted(folders().front());
    test::make_older(left, 2);
    DisturbedVideoRecorder video;
    recorder().video_recorder = &video;
    end_match();
    ASSERT_TRUE(tick());
    {
        const std::lock_guard cleaning_up(ended_recordings_lock());
        ASSERT_TRUE(tick());
        EXPECT_EQ(manifest(left)["lifecycleStatus"], Json("recording"));
    }
    finish_interrupted();
    ASSERT_TRUE(video.clean_up.valid());
    EXPECT_EQ(video.clean_up.get()["quotaSessions"].size(), 2u);
    const Json cleaned = manifest(left);
    EXPECT_EQ(cleaned["stopReason"], Json("interrupted"));
    EXPECT_EQ(cleaned.at_pointer("/storageCleanup/videoRemoved"), Json(true));
    EXPECT_EQ(cleaned.at_pointer("/assets/items/playbackVideo/status"), Json("expired"));
}

// A long one takes longer than a match waits.
struct SlowVideoRecorder : test::ScriptedVideoRecorder {
    Result<bool> publish_interrupted(const fs::path& partial, const fs::path& file) override {
        was_waited_for = ticked.get_future().wait_for(test::patience) != std::future_status::ready;
        return ScriptedVideoRecorder::publish_interrupted(partial, file);
    }
    std::promise<void> ticked;
    bool was_waited_for = false;
};

TEST_F(RunningRecorder, NoMatchWaitsForAVideoThatIsFinished) {
    play_on(5);
    const fs::path left = leave_interrupted(folders().front());
    SlowVideoRecorder video;
    recorder().video_recorder = &video;
    end_match();
    ASSERT_TRUE(tick());
    ASSERT_TRUE(tick());
    video.ticked.set_value();
    recorder().repair.join();
    EXPECT_FALSE(video.was_waited_for);
    EXPECT_EQ(manifest(left)["lifecycleStatus"], Json("finished"));
}

// Its review is only beginning, and it may be larger than all that clean-up could take instead.
TEST_F(RunningRecorder, TheFirstCleanUpSparesTheMatchThatHasJustEnded) {
    set_current_recording_preferences(RecordingPreferences{.max_storage_gib = 1});
    const AtExit forget([] { set_current_recording_preferences({}); });
    play_on(5);
    const fs::path recording = folders().front(), video = recording / "scenes/large.mp4";
    fs::create_directories(video.parent_path());
    std::ofstream(video) << "video";
    fs::resize_file(video, 2ull << 30);
    {
        const std::lock_guard others_clean_up(ended_recordings_lock());
        end_match();
        ASSERT_TRUE(tick());
        ASSERT_TRUE(test::eventually([&] {
            clock.advance(5s);
            return !official_archive_fetch_in_flight(recording);
        }));
    }
    ASSERT_TRUE(test::eventually([&] { return log.count("storage maintenance finished") == 2; }));
    EXPECT_TRUE(fs::exists(video));
    EXPECT_TRUE(fs::exists(recording / session_files::samples));
}

TEST_F(RunningRecorder, AnIndexThatCannotBeReadIsNotLost) {
    fs::create_directories(root());
    std::ofstream(root() / source_index_name) << "{\"sessions\": {\"old\"";
    play_on(3);
    end_match();
    ASSERT_TRUE(tick());
    EXPECT_EQ(read_json(root() / source_index_name).value()["sessions"].size(), 1u);
    std::string kept;
    for (const auto& entry : fs::directory_iterator(root()))
        if (entry.path().string().contains(".damaged.")) kept = read_file(entry.path()).value();
    EXPECT_EQ(kept, "{\"sessions\": {\"old\"");
}

}
}
