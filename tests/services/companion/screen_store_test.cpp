#include "services/companion/screen_store.hpp"
#include <gmock/gmock.h>
#include "services/companion/second_window_worker.hpp"
#include "services/companion/window_thumbnails.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"

namespace tarnivel::companion {
namespace {

// Takes pictures as the test says, and lets something happen meanwhile.
class ScriptedCamera final : public ScreenCamera {
public:
    Result<JpegPicture> take(const ScreenTarget& target, const SecondWindowCapture::Region&, int,
                             Clock& clock) const override {
        seen += fmt::format("{}{}", seen.empty() ? "" : " ", target.name.empty() ? "screen" : target.name);
        if (const auto happens = std::exchange(meanwhile, {})) happens();
        if (!error.empty()) return fail(error);
        return JpegPicture{clock.unix_ms_u64(), width, 360, std::make_shared<const std::string>("jpeg")};
    }
    std::uint32_t process_of(std::string_view) const override { return process_id; }
    Result<std::string> icon_of(std::string_view, int) const override { return fail("no icon"); }

    mutable std::string seen;
    mutable std::function<void()> meanwhile;
    std::string error;
    int width = 640;
    std::uint32_t process_id = 7;
};

class CompanionScreen : public testing::Test {
protected:
    void share(ScreenSourceType type = ScreenSourceType::primary_display, std::string id = "screen:0:0") {
        store_main_screen_configure_source(store, camera, {.id = std::move(id), .type = type}, {}, "test");
        store_main_screen_set_visual_sampling(store, true, {}, "test");
    }
    void tick() { store_main_screen_visual_sample_tick(store, camera, "tick"); }
    void tick_second() { store_second_window_capture_tick(store, camera, "tick"); }
    void choose_second(std::string handle = "0x7") {
        store_second_window_configure(store, camera,
                                      {.window_id = "window:" + handle, .native_handle = handle, .title = "notes"}, {});
        store_second_window_running(store, true, "test");
    }
    void be_quiet(bool on) { store_audio_control(store, Json::object({{"muted", on}})); }
    Json stream() const { return store.to_json()["mainScreenStream"]; }
    Json second() const { return store.to_json()["secondWindowCapture"]; }
    std::string loss() const {
        const Json record = stream();
        return fmt::format("{} {}", *record["lastVisualSampleLossReason"].as_text(),
                           *record["lastVisualSampleError"].as_text());
    }

    ManualClock clock;
    RuntimeStore store{clock};
    ScriptedCamera camera;
};

TEST_F(CompanionScreen, APictureWaitsUntilItIsTakenOnce) {
    tick();
    EXPECT_EQ(camera.seen, "") << "nobody has asked for any";
    share();
    tick();
    const auto sample = take_pending_visual_sample(store);
    ASSERT_TRUE(sample);
    EXPECT_EQ(sample->id(), *stream()["lastVisualSample"]["sampleId"].as_text());
    EXPECT_FALSE(take_pending_visual_sample(store));

    const Json before = store.to_json();
    tick();
    EXPECT_EQ(store.to_json(), before) << "the next isn't due yet";
    clock.advance(250ms);
    tick();
    EXPECT_EQ(camera.seen, "screen screen");
    EXPECT_EQ(stream()["visualSampleSequence"], Json(2));
}

TEST_F(CompanionScreen, NothingLooksWhileItMayNotAndAllGoesOnAfterwards) {
    const std::pair<std::function<void(bool)>, const char*> reasons[] = {
        {[&](bool on) { be_quiet(on); }, "mute_suspended"},
        {[&](bool on) { store_desktop_session(store, {.active = true, .locked = on}); }, "runtime_suspended"},
        {[&](bool on) { store_gates(store, {.queue_suspended = on}, "test"); }, "queue_suspended"},
    };
    store_desktop_session(store, {.active = true});
    be_quiet(false);
    for (const auto& [hold_back, why] : reasons) {
        share();
        choose_second();
        tick();
        tick_second();
        camera.seen.clear();
        hold_back(true);
        EXPECT_FALSE(take_pending_visual_sample(store)) << why;
        EXPECT_EQ(second()["pendingImageCount"], Json(0)) << why;
        EXPECT_EQ(second()["lastError"], Json(why));
        EXPECT_EQ(stream()["visualSampleRunning"], Json(false));
        clock.advance(1min);
        tick();
        tick_second();
        store_main_screen_set_visual_sampling(store, true, {}, "a page that doesn't know");
        store_second_window_running(store, true, "a page that doesn't know");
        tick();
        tick_second();
        EXPECT_EQ(camera.seen, "") << why;

        hold_back(false);
        tick();
        tick_second();
        EXPECT_EQ(camera.seen, "screen 0x7") << why;
        EXPECT_EQ(store.to_json()["session"]["secondWindowActive"], Json(true));
    }
    store_forget_user(store);
    EXPECT_FALSE(take_pending_visual_sample(store)) << "the next user has no business with it";
    EXPECT_EQ(second()["windowId"], Json(""));

    share();
    store_desktop_session(store, {.active = true, .locked = true});
    store_forget_user(store);
    EXPECT_EQ(store.to_json()["railGovernor"]["mainScreenResumePending"], Json(false)) << "he hasn't asked for it";
}

TEST_F(CompanionScreen, APictureThatNobodyWantsAnyMoreIsThrownAway) {
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[&] { share(ScreenSourceType::window, "window:0x8"); }, "capture_failed stale_capture_source_changed"},
        {[&] { be_quiet(true); }, "mute_suspended mute_suspended"},
        {[&] { store_main_screen_stop(store, "test"); }, "none "},
    };
    for (const auto& [happens, expected] : cases) {
        be_quiet(false);
        share();
        camera.meanwhile = happens;
        tick();
        EXPECT_EQ(loss(), expected);
        EXPECT_FALSE(take_pending_visual_sample(store)) << expected;
    }
}

TEST_F(CompanionScreen, SaysWhyThereIsNoPicture) {
    const std::tuple<ScreenSourceType, const char*, const char*, const char*> cases[] = {
        {ScreenSourceType::display, "x", "", "unsupported_source display_capture_not_implemented"},
        {ScreenSourceType::foreground_window, "x", "", "no_source foreground_window_missing"},
        {ScreenSourceType::game_foreground, "game:foreground", "", "no_source game_foreground_window_missing"},
        {ScreenSourceType::window, "window: ", "", "no_source main_screen_window_source_missing"},
        {ScreenSourceType::window, "window:0x7", "window_minimized", "capture_failed tick:window_minimized"},
        {ScreenSourceType::primary_display, "x", "black_frame", "black_frame tick:black_frame"},
        {ScreenSourceType::primary_display, "x", "jpeg_encode_failed:x", "encode_failed tick:jpeg_encode_failed:x"},
    };
    for (const auto& [type, id, error, expected] : cases) {
        camera.error = error;
        share(type, id);
        tick();
        EXPECT_EQ(loss(), expected);
    }
    camera.error = "native_display_source_missing";
    share(ScreenSourceType::native_display, "native-display:monitor-1");
    tick();
    EXPECT_EQ(stream()["status"], Json("source_ended"));
    EXPECT_EQ(stream()["fallbackSourceId"], Json("screen:0:0"));
}

TEST_F(CompanionScreen, ATurnOfTheConversationKnowsWhetherTheSourceIsStillThere) {
    const auto turn = [&](const char* member) {
        be_quiet(false);
        return store.to_json()["session"]["turnTrace"][member];
    };
    share();
    EXPECT_EQ(turn("mainScreenSourceEnded"), Json(false));
    store_main_screen_mark_source_ended(store, "", "test");
    EXPECT_EQ(turn("mainScreenSourceEnded"), Json(true));
    EXPECT_EQ(turn("mainScreenSourceActive"), Json(false));
    share();
    EXPECT_EQ(turn("mainScreenSourceEnded"), Json(false)) << "another one was chosen";
}

// Whoever shares his game doesn't share his mail.
TEST_F(CompanionScreen, OnlyAGameIsShownAsTheGame) {
    const auto turn_to = [&](WindowId id, const char* process) {
        store.change([&](RuntimeRecord& record, std::uint64_t) {
            record.presence.foreground = record.presence.last_external_foreground =
                ForegroundWindow{.id = id, .process_id = 7, .process_name = process};
        });
    };
    share(ScreenSourceType::game_foreground, "game:foreground");
    turn_to(0x10, "League of Legends.exe");
    tick();
    EXPECT_EQ(camera.seen, "0x10");
    turn_to(0x11, "mail");
    EXPECT_FALSE(take_pending_visual_sample(store));
    clock.advance(1min);
    tick();
    EXPECT_EQ(camera.seen, "0x10");
}

TEST_F(CompanionScreen, TheSecondWindowGivesBatchesOfOneSize) {
    choose_second();
    for (int i = 0; i < 7; ++i) {
        EXPECT_EQ(second()["status"], Json(i < 4 ? "sampling" : "ready_to_flush")) << i;
        tick_second();
        tick_second();
        clock.advance(5s);
    }
    EXPECT_EQ(camera.seen, "0x7 0x7 0x7 0x7 0x7 0x7 0x7") << "each once";
    EXPECT_EQ(second()["pendingImageCount"], Json(6));
    EXPECT_EQ(second()["droppedFrameCount"], Json(1));
    camera.width = 800;
    tick_second();
    EXPECT_EQ(second()["lastError"], Json("frame_size_changed_before_flush"));

    const Json batch = store_second_window_drain_batch(store, "test");
    EXPECT_EQ(batch["images"].size(), 6u);
    EXPECT_EQ(batch["images"][0], Json("anBlZw=="));
    EXPECT_EQ(batch["width"], Json(640));
    EXPECT_EQ(store_second_window_drain_batch(store, "test"), Json());
    clock.advance(5s);
    tick_second();
    EXPECT_EQ(store_second_window_drain_batch(store, "test")["width"], Json(800));
}

TEST_F(CompanionScreen, FailuresOfTheSecondWindowMakeItWaitLonger) {
    const std::pair<std::uint64_t, std::vector<std::uint64_t>> cases[] = {
        {5000, {5000, 10000, 20000, 30000, 30000}},
        {1000, {1000, 2000, 4000, 8000, 8000}},
        {45000, {45000, 45000, 45000}},
        {std::numeric_limits<std::uint64_t>::max(), {std::numeric_limits<std::uint64_t>::max()}},
    };
    camera.error = "capture_window_failed";
    for (const auto& [interval, pauses] : cases) {
        store_second_window_configure(store, camera, {.native_handle = "0x7"}, {.capture_ms = interval});
        store_second_window_running(store, true, "test");
        for (const std::uint64_t pause : pauses) {
            tick_second();
            const std::uint64_t now_ms = clock.unix_ms_u64(), next_ms = *second()["nextCaptureDueAtMs"].as_u64();
            EXPECT_EQ(next_ms, now_ms + std::min(pause, std::numeric_limits<std::uint64_t>::max() - now_ms))
                << interval;
            clock.advance(std::chrono::milliseconds(std::min<std::uint64_t>(pause, 60000)));
        }
        store_second_window_running(store, false, "test");
    }
}

TEST_F(CompanionScreen, WhatCameTooLateForTheSecondWindowDoesNotCount) {
    choose_second();
    camera.meanwhile = [&] { choose_second("0x8"); };
    tick_second();
    EXPECT_EQ(second()["lastStaleCaptureReason"], Json("capture_generation_changed"));
    EXPECT_EQ(second()["pendingImageCount"], Json(0));
    camera.meanwhile = [&] { store_forget_user(store); };
    tick_second();
    EXPECT_EQ(second()["acceptedFrameCount"], Json(0));

    choose_second();
    camera.error = "invalid_hwnd";
    tick_second();
    EXPECT_EQ(second()["lifecycleState"], Json("auto_disabled"));
    store_second_window_running(store, true, "test");
    EXPECT_EQ(second()["running"], Json(false)) << "another one must be chosen";
    choose_second("0x9");
    EXPECT_EQ(second()["running"], Json(true));
}

TEST_F(CompanionScreen, TheWorkerEndsWithItsUser) {
    TaskPool tasks{clock};
    SecondWindowWorker worker(store, camera, tasks);
    const auto comes_to = [&](auto test) {
        return test::eventually([&] {
            clock.advance(1s);
            return test(worker.state());
        });
    };
    for (const bool is_quiet : {false, true}) {
        be_quiet(is_quiet);
        choose_second();
        worker.start("page");
        EXPECT_TRUE(comes_to([](const auto& state) { return state.ticks > 1; }));
        EXPECT_TRUE(worker.state().running) << "also while it may not look";
        store_forget_user(store);
        EXPECT_TRUE(comes_to([](const auto& state) { return !state.running; }));
    }
    tasks.stop_all();
}

TEST_F(CompanionScreen, TheWorkerEndsWithItsWindow) {
    TaskPool tasks{clock};
    SecondWindowWorker worker(store, camera, tasks);
    choose_second();
    camera.error = "window_minimized";
    EXPECT_FALSE(worker.start("page").already_running);
    EXPECT_TRUE(test::eventually([&] { return !worker.state().running; }));
    const Json state = worker.state().to_json();
    EXPECT_EQ(state["lastReason"], Json("native_second_window_worker_stopped"));
    EXPECT_EQ(state["nextCaptureAtMs"], Json());
    EXPECT_EQ(store.to_json()["session"]["transportContext"]["secondWindowNativeWorkerStatus"], Json("stopped"));
    tasks.stop_all();
}

TEST_F(CompanionScreen, AThumbnailIsOfTheWindowThatWasListed) {
    const auto list = [&](std::uint32_t process_id) {
        store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
            record.catalog.refresh({{.key = "window:0x7",
                                     .kind = "window_source",
                                     .window_id = "window:0x7",
                                     .native_handle = "0x7",
                                     .process_id = process_id,
                                     .thread_id = process_id}},
                                   *record.presence.catalog, {"test", now_ms});
        });
    };
    const auto capture = [&](std::string_view id = "window:0x7") {
        const Json answer = capture_window_thumbnail(store, camera, {.window_id = id});
        return answer["success"] == Json(true) ? std::string(*answer["thumbnail"]["dataRef"].as_text())
                                               : std::string(*answer["error"].as_text());
    };
    EXPECT_EQ(capture(), "window_thumbnail_target_missing");
    list(7);
    EXPECT_THAT(capture(), testing::MatchesRegex("memory://window-thumbnail/window_0x7/[0-9]+/[0-9a-f]{12}"));
    EXPECT_EQ(capture("main_screen"), "window_thumbnail_target_missing");
    EXPECT_EQ(capture(""), "window_thumbnail_target_missing");
    camera.meanwhile = [&] { list(8); };
    EXPECT_EQ(capture(), "window_thumbnail_target_changed") << "while the picture was taken";
    EXPECT_EQ(capture(), "window_thumbnail_target_changed") << "the handle is of process 7 still";
    list(7);
    camera.error = "window_minimized";
    EXPECT_EQ(capture(), "window_minimized");
    EXPECT_EQ(store.to_json()["windowCatalog"]["windows"][0]["thumbnailState"], Json("unavailable"));
    camera.error.clear();
    camera.meanwhile = [&] { be_quiet(true); };
    EXPECT_EQ(capture(), "mute_suspended");
    camera.seen.clear();
    EXPECT_EQ(capture(), "mute_suspended");
    EXPECT_EQ(camera.seen, "");
}

TEST_F(CompanionScreen, ThePageOfTheStreamTakesOneActionAfterTheOther) {
    share();
    const auto queue = [&](const char* kind) {
        store_main_screen_queue_action(store, parse_main_screen_action_kind(kind), "test");
        return std::string(*stream()["lastActionKind"].as_text());
    };
    EXPECT_EQ(queue(" Answer "), "signal_down");
    EXPECT_EQ(queue("start-stream"), "unknown");
    for (int i = 0; i < 20; ++i) EXPECT_EQ(queue("gates"), "gate_update");
    EXPECT_EQ(stream()["pendingActions"].size(), 12u);
    store_main_screen_claim_next_action(store, "test");
    const Json active = stream()["activeAction"];
    store_main_screen_claim_next_action(store, "test");
    EXPECT_EQ(stream()["activeAction"], active);
    store_main_screen_complete_action(store, "another", true, "", "test");
    EXPECT_EQ(stream()["lastActionError"], Json("main_screen_action_id_mismatch"));
    store_main_screen_complete_action(store, " ", false, " it broke ", "test");
    const Json completed = stream()["completedActions"];
    EXPECT_EQ(completed[completed.size() - 1]["error"], Json("it broke"));
    EXPECT_EQ(stream()["activeAction"], Json());

    EXPECT_EQ(queue("offer"), "signal_up");
    be_quiet(true);
    EXPECT_EQ(queue("keyframe"), "stop") << "it isn't queued";
    EXPECT_EQ(stream()["lastTransitionReason"], Json("rail_governor_blocked_live_action"));
    const Json waiting = stream()["pendingActions"];
    for (const Json& action : waiting.items()) EXPECT_NE(action["kind"], Json("signal_up"));
    store_gates(store, {.first_say_blocked = false}, "its page is ready");
    EXPECT_EQ(stream()["lastTransitionReason"], Json("its page is ready"));
    EXPECT_EQ(stream().size(), 66u);
    EXPECT_EQ(second().size(), 39u);
}

TEST_F(CompanionScreen, OffersWithoutAnAnswerEndInAReconnection) {
    share();
    for (int i = 0; i < 4; ++i) store_main_screen_note_offer(store, " ");
    EXPECT_EQ(stream()["lastOfferRetryReason"], Json("main_screen_offer_sent"));
    const auto evaluate = [&] {
        store_main_screen_evaluate_offer_retry(store, "test");
        return std::string(*stream()["lastOfferRetryReason"].as_text());
    };
    EXPECT_EQ(evaluate(), "offer_retry_waiting");
    clock.advance(10s);
    EXPECT_EQ(evaluate(), "offer_retry_due");
    for (int i = 0; i < 2; ++i) store_main_screen_note_offer(store, "test");
    EXPECT_EQ(stream()["reconnectRequestCount"], Json(1));
    EXPECT_EQ(stream()["offerRetryCount"], Json(5));
    EXPECT_EQ(stream()["status"], Json("failed"));
    store_main_screen_note_answer(store, "test");
    EXPECT_EQ(stream()["reconnectPending"], Json(false));
}

}
}
