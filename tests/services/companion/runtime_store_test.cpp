/*
 * Checks the store's record as a whole: what a fresh one holds, how patches from outside are read,
 * how windows, layers and keyboard focus follow, and what outlasts a change of user. Tests of the
 * store mostly change it through a store_ function and compare the JSON that to_json gives. The
 * panel tests work on a ShellState alone and hand it the time with their changes. Where presence
 * is refreshed, a desktop made up by the test is looked at instead of the real one. Values persist
 * within a test, so the order of its steps counts.
 */
#include "services/companion/runtime_store.hpp"
#include <gmock/gmock.h>
#include <random>
#include "support/disturbed.hpp"
#include "support/parsed.hpp"

namespace tarnivel::companion {
namespace {

class CompanionStore : public testing::Test {
protected:
    // Applies a patch and gives the session as it stands afterwards. An empty object is not the
    // same as no patch, since it renews the context's time.
    Json session(const char* patch) {
        store_patch_session_transport(store, parsed(patch));
        return store.to_json()["session"];
    }
    Json shell() { return store.to_json()["windowShell"]; }

    ManualClock clock;
    RuntimeStore store{clock};
};

TEST_F(CompanionStore, BeginsWithTheSevenWindowsAndNothingToSay) {
    const Json record = store.to_json();
    EXPECT_EQ(record["schemaVersion"], Json("tarnivel_companion_runtime_store_v1"));
    EXPECT_EQ(record["bootstrap"]["runtimeStoreScope"], Json("local_runtime_state_only"));
    EXPECT_EQ(record["session"]["phase"], Json("idle"));
    EXPECT_EQ(record["session"]["personaSlot"], Json("viviro"));
    // The context has its 142 members before any patch has come. The test with disturbed patches
    // below holds it to the same number.
    EXPECT_EQ(record["session"]["transportContext"].size(), 142u);
    EXPECT_EQ(record["session"]["transportContext"]["surface"], Json("desktop_pet"));
    std::vector<std::string> surfaces;
    // Puts key, layer and focus of a surface into one text, so that a single comparison covers the
    // seven windows and their order.
    for (const Json& surface : record["windowShell"]["surfaces"].items())
        surfaces.push_back(fmt::format("{} {} {}", *surface["key"].as_text(), *surface["layerMode"].as_text(),
                                       *surface["focusable"].as_bool()));
    EXPECT_THAT(surfaces,
                testing::ElementsAre("pet_anchor floating false", "input_panel hidden true", "reply_panel hidden false",
                                     "menu_panel hidden true", "blocking_panel hidden false",
                                     "picker_panel hidden true", "screen_config_panel hidden true"));
    // Before a panel has been touched, panel stands for the reply panel.
    EXPECT_EQ(record["windowShell"]["panel"]["key"], Json("reply_panel"));
    EXPECT_EQ(record["windowShell"].size(), 21u);
    EXPECT_EQ(record["windowShell"]["menuPanelLayout"]["minHeight"], Json(280.0));
}

TEST_F(CompanionStore, TakesOfATransportPatchWhatItCanRead) {
    // The rows share one store, so an unreadable value shows by the last good one staying: 12
    // outlives -1, 1.5 and 4294967296, which is one more than 32 bits can hold. A blank text keeps
    // the old message, yet an empty list does replace the old reasons. No with a capital is not
    // read as false. The longest number, 2 to the power of 128 less one, exceeds 64 bits, and
    // schemaVersion cannot be patched.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"queuePosition", R"("12")", "12"},
        {"queuePosition", "-1", "12"},
        {"queuePosition", "4294967296", "12"},
        {"queuePosition", R"("1.5")", "12"},
        {"sessionWsConnected", R"(" yes ")", "true"},
        {"sessionWsConnected", R"("No")", "true"},
        {"gatewayMessage", R"(" wait ")", R"("wait")"},
        {"gatewayMessage", R"("   ")", R"("wait")"},
        {"companionRuntimeActivationReasons", R"([" a ", "", 3])", R"(["a"])"},
        {"companionRuntimeActivationReasons", "[]", "[]"},
        {"sessionWsLastDispatchAtMs", R"("+1712345678901")", "1712345678901"},
        {"sessionWsLastDispatchAtMs", R"("340282366920938463463374607431768211455")", "1712345678901"},
        {"schemaVersion", R"("mine")", R"("tarnivel_companion_session_transport_context_v1")"},
    };
    for (const auto& [key, value, expected] : cases) {
        const Json context = session(fmt::format(R"({{"{}": {}}})", key, value).c_str())["transportContext"];
        EXPECT_EQ(context[key].to_text(), expected) << key << " " << value;
    }
    const Json before = store.to_json()["session"]["transportContext"];
    // With the clock moved on, even a renewed time stamp would show. A list is no patch and leaves
    // the context untouched, while an empty object renews the time.
    clock.advance(1s);
    EXPECT_EQ(session("[1]")["transportContext"], before);
    EXPECT_NE(session("{}")["transportContext"], before) << "its time";
}

TEST_F(CompanionStore, OnlyAPatchWithACodeDecidesWhetherTheUserWaits) {
    // 901 is read despite its spaces and starts the waiting. Queue_finish, spelled like this, does
    // not end it.
    EXPECT_EQ(session(R"({"gatewayCode": " 901 "})")["phase"], Json("queueing"));
    EXPECT_EQ(session(R"({"gatewayCode": "Queue_finish"})")["queueWaiting"], Json(true));
    store_session_set_phase(store, SessionPhase::suspended, " hidden ");
    // The queue has not been left yet, but a patch without a code must not turn the phase back to
    // queueing. The suspension and its reason stay.
    const Json later = session(R"({"gatewayMessage": "a worker reports"})");
    EXPECT_EQ(later["phase"], Json("suspended"));
    EXPECT_EQ(later["lastTransitionReason"], Json("hidden"));
    EXPECT_EQ(shell()["sessionPhase"], Json("suspended"));
    const Json over = session(R"({"gatewayCode": "900"})");
    EXPECT_EQ(over["queueWaiting"], Json(false));
    EXPECT_EQ(over["phase"], Json("suspended")) << "he didn't wait in it";
}

TEST_F(CompanionStore, KnowsOfARecordingWhatCanBeRead) {
    // Moves the clock before each patch, so a record equal to the fresh one proves that not even
    // its time was touched.
    const auto patched = [&](const char* patch) {
        clock.advance(1s);
        store_recording_material_patch(store, parsed(patch));
        return store.to_json()["recordingArchive"];
    };
    const Json fresh = store.to_json()["recordingArchive"];
    EXPECT_EQ(fresh.size(), 23u);
    // None of these holds anything usable: a list, a blank text, a count of 2 to the power of 32,
    // a negative count, and Yes with a capital.
    for (const char* unreadable : {"[]", R"({"utilityState": "  "})", R"({"scene_count": 4294967296})",
                                   R"({"sceneCount": "-1"})", R"({"videoReady": "Yes"})"})
        EXPECT_EQ(patched(unreadable), fresh) << unreadable;

    // Members are read in both spellings, sceneCount as well as video_ready, and the sign in +12
    // is accepted. authorityOwner and rawMediaStored are not the sender's to decide, so the values
    // given here have no effect.
    const Json linked = patched(R"({"sceneCount": "+12", "video_ready": "yes", "status": " linked ",
        "authorityOwner": "page", "rawMediaStored": true})");
    EXPECT_EQ(linked["sceneCount"], Json(12));
    EXPECT_EQ(linked["videoReady"], Json(true));
    EXPECT_EQ(linked["materialLinkStatus"], Json("linked"));
    EXPECT_EQ(linked["authorityOwner"], Json("recording"));
    EXPECT_EQ(linked["rawMediaStored"], Json(false));
    EXPECT_EQ(linked["lastLinkedAtMs"], Json(store.now_ms()));
    // materialLinkStatus goes before status when both are given. A stale link keeps the time at
    // which it was last linked, though the clock has moved on.
    const Json later = patched(R"({"gameId": "5210", "materialLinkStatus": "stale", "status": "linked"})");
    EXPECT_EQ(later["materialLinkStatus"], Json("stale"));
    EXPECT_EQ(later["lastLinkedAtMs"], linked["lastLinkedAtMs"]);
    store_forget_user(store);
    EXPECT_EQ(store.to_json()["recordingArchive"]["gameId"], Json(""));
}

TEST_F(CompanionStore, WindowsFollowTheLayerOfWhatIsShown) {
    store_shell_anchor_visibility(store, true);
    EXPECT_EQ(shell()["layerMode"], Json("floating"));
    // The panel in the record is the surface that this call changed last, which is how the checks
    // below find it.
    update_companion_shell_surface(store, "menu_panel", {.visible = true}, " opened ");
    EXPECT_EQ(shell()["panel"]["key"], Json("menu_panel"));
    EXPECT_EQ(shell()["panel"]["lastReason"], Json("opened"));
    EXPECT_EQ(shell()["panel"]["alwaysOnTop"], Json(true));
    // Hiding has to change the layer and alwaysOnTop together, or a hidden panel would still claim
    // the top.
    update_companion_shell_surface(store, "menu_panel", {.visible = false}, "");
    EXPECT_EQ(shell()["panel"]["layerMode"], Json("hidden"));
    EXPECT_EQ(shell()["panel"]["alwaysOnTop"], Json(false));
    // A key that is not among the seven adds an eighth surface instead of being refused.
    update_companion_shell_surface(store, "another", {.bounds_key = " its own "}, "");
    EXPECT_EQ(shell()["surfaces"].size(), 8u);
    EXPECT_EQ(shell()["panel"]["boundsKey"], Json("its own"));
    store_shell_anchor_visibility(store, false);
    EXPECT_EQ(shell()["anchor"]["layerMode"], Json("hidden"));
}

TEST_F(CompanionStore, TheLargeFigureTakesTheKeyboardAndOnlySizesThatFit) {
    // The width of 250 is not taken and comes out as 300; the height of 500 fits and stays.
    store_anchor_presentation(store, AnchorPresentationMode::character, {250, 500}, "clicked");
    const Json large = shell();
    EXPECT_EQ(large["anchorPresentation"]["expandedWidth"], Json(300.0));
    EXPECT_EQ(large["anchorPresentation"]["expandedHeight"], Json(500.0));
    EXPECT_EQ(large["anchor"]["focusable"], Json(true));
    // The compact figure gives up the keyboard, even when the width that comes with it is not a
    // number.
    store_anchor_presentation(store, AnchorPresentationMode::compact, {NAN, 400}, "");
    EXPECT_EQ(shell()["focusable"], Json(false));
    // Case, outer spaces and hyphens do not matter here, and a mode may be called by another name.
    // A part of a name, such as orbit, is not enough.
    EXPECT_EQ(parse_anchor_presentation_mode(" Status-Orbit "), AnchorPresentationMode::compact);
    EXPECT_EQ(parse_anchor_presentation_mode("FULL"), AnchorPresentationMode::character);
    EXPECT_FALSE(parse_anchor_presentation_mode("orbit"));
    EXPECT_EQ(parse_companion_layer_mode(" Below-Fullscreen "), LayerMode::below_fullscreen);
    EXPECT_EQ(parse_companion_layer_mode("float"), LayerMode::floating);
}

TEST(CompanionPanels, KeepTheHeightsThatTheyMayHave) {
    ShellState shell(0);
    const auto heights = [&](Panel panel, double requested, double applied) {
        // The parsed mode is dereferenced at once, so Expanded has to be a mode of both panels.
        shell.resize_panel(panel, {*PanelLayout::parse_mode(panel, " Expanded "), requested, applied}, {" grows ", 5});
        const Json layout = shell.layout(panel).to_json();
        return fmt::format("{} {} {}", layout["requestedHeight"].to_text(), layout["appliedHeight"].to_text(),
                           *layout["lastReason"].as_text());
    };
    // The reply panel stays between 70 and 220: a request of 500 becomes 220 and one of 1 becomes
    // 70, and an applied height that is not a number comes out as 70 too. The menu cuts 500 to
    // 492, and its request of 0 counts as none, written as null.
    EXPECT_EQ(heights(Panel::reply, 500, 100), "220.0 100.0 grows");
    EXPECT_EQ(heights(Panel::reply, 1, NAN), "70.0 70.0 grows");
    EXPECT_EQ(heights(Panel::menu, 0, 500), "null 492.0 grows");
    shell.place_panel(Panel::reply, "below", {"moved", 6});
    EXPECT_EQ(shell.layout(Panel::reply).to_json()["placement"], Json("below"));
    // The reset undoes the placement below and the expanded mode, while the reason and the time
    // are those of the reset itself.
    shell.reset_panel(Panel::reply, {"hidden", 7});
    EXPECT_EQ(shell.layout(Panel::reply).to_json(),
              parsed(R"({"schemaVersion": "tarnivel_companion_reply_panel_layout_v1", "mode": "compact",
                         "placement": "above", "requestedHeight": 70.0, "appliedHeight": 70.0, "minHeight": 70.0,
                         "maxHeight": 220.0, "lastReason": "hidden", "updatedAtMs": 7})"));
    EXPECT_EQ(shell.to_json("idle")["lastReason"], Json("hidden"));
    // A name that the menu does not have gives nothing, just as a blank one does, so a caller with
    // unknown text has to check the result.
    EXPECT_FALSE(PanelLayout::parse_mode(Panel::menu, "standard"));
    EXPECT_FALSE(PanelLayout::parse_mode(Panel::menu, " "));
}

TEST(CompanionPanels, OnlyTheLastEffortForTheKeyboardCounts) {
    ShellState shell(0);
    const auto focus = [&](const char* member) { return shell.to_json("idle")["inputFocus"][member]; };
    // The generation tells which effort is meant, the number which try within it.
    // change_input_focus hands back the answer of the function it is given, so false here means
    // that the try was refused.
    const auto attempt = [&](std::uint64_t generation, std::uint8_t number) {
        return shell.change_input_focus({" again ", 10}, [&](InputFocus& input, Change change) {
            return input.attempt(generation, number, InputFocus::Manner::forced, change);
        });
    };
    // Reports speak of generation 2, the one that begin starts.
    const auto report = [&](std::uint8_t number, bool focused) {
        return shell.change_input_focus(
            {"", 20}, [&](InputFocus& input, Change change) { return input.report(2, number, focused, change); });
    };
    const auto begin = [&] {
        shell.change_input_focus({"opened", 0}, [](InputFocus& input, Change change) {
            input.begin(2, change);
            return true;
        });
    };
    EXPECT_FALSE(attempt(0, 1)) << "nobody wants it";
    begin();
    // Generation 2 is running, so 1 is refused. The tries 0 and 7 are refused as well, while 2 is
    // taken although there was no try 1 before it.
    EXPECT_FALSE(attempt(1, 1));
    EXPECT_FALSE(attempt(2, 0));
    EXPECT_FALSE(attempt(2, 7));
    EXPECT_TRUE(attempt(2, 2));
    EXPECT_EQ(shell.to_json("idle")["lastReason"], Json("again"));
    // The try was made at 10, and a lost focus is overlooked for 300 milliseconds after it: still
    // at 309, no longer at 310.
    EXPECT_TRUE(shell.input_focus().is_blur_suppressed(309));
    EXPECT_FALSE(shell.input_focus().is_blur_suppressed(310));
    // Try 2 was the last, so a report about try 1 comes too late. A miss leaves the effort open
    // and the same try may still succeed; after that success a further report is refused.
    EXPECT_FALSE(report(1, true));
    EXPECT_TRUE(report(2, false));
    EXPECT_EQ(focus("lastError"), Json("renderer_focus_missed"));
    EXPECT_TRUE(report(2, true));
    EXPECT_EQ(focus("status"), Json("focused"));
    EXPECT_FALSE(report(2, true)) << "it is over";

    // Typing needs the input panel both visible and focusable. The next patch names one member
    // alone and leaves visible as it was.
    shell.patch_surface("input_panel", {.visible = true, .focusable = false}, {});
    EXPECT_FALSE(shell.is_ready_for_typing());
    shell.patch_surface("input_panel", {.focusable = true}, {});
    EXPECT_TRUE(shell.is_ready_for_typing());
    // Hiding the panel calls off even a focus already gained, and passes its reason on to it.
    shell.patch_surface("input_panel", {.visible = false}, {"blurred", 30});
    EXPECT_EQ(focus("status"), Json("cancelled"));
    EXPECT_EQ(focus("lastReason"), Json("blurred"));
    // Begins again, so that there is an effort to give up. The blank error below is replaced by a
    // default one.
    begin();
    EXPECT_TRUE(shell.change_input_focus(
        {"", 40}, [](InputFocus& input, Change change) { return input.give_up(2, " ", change); }));
    EXPECT_EQ(focus("lastError"), Json("input_focus_not_acquired"));
    // Takes no reason from the caller, so the focus is given one of its own.
    shell.set_anchor_visible(false, 50);
    EXPECT_EQ(focus("lastReason"), Json("anchor_hidden"));
}

// A desktop that shows what the test says
struct Sight : PresenceSight {
    std::vector<CompanionGameProcessSnapshot> processes(const GameCatalog&) const override { return seen.processes; }
    PresenceObservation observe(const GameCatalog&) const override { return seen; }
    PresenceObservation seen;
};

TEST_F(CompanionStore, TheFigureLiesBelowAGameThatFillsTheScreen) {
    Sight sight;
    // Looks once and gives hint and layer side by side, since the layer can change while the hint
    // stays the same.
    const auto look = [&] {
        store_presence_refresh(store, sight, "test");
        return fmt::format("{} {}", *shell()["lastPresenceHint"].as_text(), *shell()["layerMode"].as_text());
    };
    store_shell_anchor_visibility(store, true);
    EXPECT_EQ(look(), "game_not_detected floating");
    sight.seen.processes = {{.process_id = 7, .process_name = "League of Legends.exe"}};
    EXPECT_EQ(look(), "game_detected floating");
    // The foreground window belongs to process 7, the game found before, and its bounds equal
    // those of its monitor, 800 by 600. Together that counts as filling the screen.
    sight.seen.foreground = {.id = 5, .process_id = 7, .bounds = {0, 0, 800, 600}, .monitor = {0, 0, 800, 600}};
    EXPECT_EQ(look(), "foreground_fullscreen below_fullscreen");
    update_companion_shell_surface(store, "menu_panel", {.visible = true}, "");
    EXPECT_EQ(shell()["panel"]["layerMode"], Json("below_fullscreen")) << "it must not cover the game";

    store_shell_set_fullscreen_layer_policy(store, true, "menu");
    EXPECT_EQ(look(), "foreground_fullscreen floating");
    // The policy is taken back before the lock is tried, so that the floating layer there cannot
    // be its doing.
    store_shell_set_fullscreen_layer_policy(store, false, "menu");
    sight.seen.desktop_session.is_interactive = false;
    EXPECT_EQ(look(), "game_detected floating") << "the desktop is locked";
}

TEST_F(CompanionStore, CanBeReadWhileTheMachineIsLookedAt) {
    // Reads the store in the middle of the look. If an ordinary lock were held meanwhile, this
    // read would wait for its own caller and the test would not end.
    struct Slow : Sight {
        explicit Slow(const RuntimeStore& of) : store(of) {}
        std::vector<CompanionGameProcessSnapshot> processes(const GameCatalog&) const override {
            return {{.process_id = store.to_json().is_object() ? 7u : 0u, .process_name = "League of Legends.exe"}};
        }
        PresenceObservation observe(const GameCatalog& catalog) const override {
            return {.processes = processes(catalog)};
        }
        const RuntimeStore& store;
    };
    EXPECT_TRUE(store_presence_refresh(store, Slow(store), "test").detected());
    EXPECT_TRUE(store_presence_process_scan(store, Slow(store), "test").detected());
}

TEST_F(CompanionStore, WhatTheClientRepeatsChangesNothing) {
    // Lets a second pass before each call, so that a repeated message which merely renewed a time
    // stamp would be seen as a change.
    const auto changes = [&](auto&& tell) {
        const Json before = store.to_json();
        clock.advance(1s);
        tell();
        return store.to_json() != before;
    };
    const auto connect = [&] { store_presence_client_connection(store, true); };
    const auto observe = [&] {
        store_presence_client_phase(store, GamePhase::in_progress, GamePhase::in_progress, true);
    };
    const auto play = [&] { store_presence_gameflow(store, GamePhase::in_progress, true); };
    EXPECT_TRUE(changes(connect));
    EXPECT_FALSE(changes(connect));
    EXPECT_TRUE(changes(observe));
    EXPECT_FALSE(changes(observe));
    EXPECT_TRUE(changes(play));
    EXPECT_FALSE(changes(play));
    EXPECT_EQ(store.to_json()["presence"]["gameActivity"]["stage"], Json("live"));
    // The connection was already up, but a phase has been observed since. Connecting now starts
    // over and sets phaseObserved back to false.
    EXPECT_TRUE(changes(connect)) << "another client";
    EXPECT_EQ(store.to_json()["presence"]["gameActivity"]["phaseObserved"], Json(false));
}

TEST_F(CompanionStore, AnotherUserFindsNothingOfTheLastOne) {
    store_session_set_persona_slot(store, " Didi ");
    session(R"({"gatewayCode": "901", "remoteSessionId": "his"})");
    store_shell_set_fullscreen_layer_policy(store, true, "menu");
    store_anchor_presentation(store, AnchorPresentationMode::character, {300, 460}, "");
    store_presence_gameflow(store, GamePhase::lobby, false);
    // Sets two things directly in the audio record: a voice mode, which has to be forgotten, and a
    // ready microphone, which has to be kept.
    store.change([](RuntimeRecord& record, std::uint64_t now_ms) {
        record.audio.set_voice_mode(AudioIngress::Mode::real_time, {"", now_ms});
        record.audio.mark_microphone_ready({"", now_ms});
    });
    store_gates(store, {.queue_suspended = true, .first_say_blocked = true}, "");
    EXPECT_EQ(store.to_json()["session"]["personaSlot"], Json("didi"));
    store_forget_user(store);

    // The fresh store runs on the same clock, which has not moved, so even time stamps in the
    // session compare equal.
    const Json record = store.to_json(), fresh = RuntimeStore(clock).to_json();
    EXPECT_EQ(record["session"], fresh["session"]);
    EXPECT_EQ(record["windowShell"]["fullscreenLayerPolicy"]["alwaysOnTopDuringBorderlessFullscreen"], Json(false));
    // What belongs to the desktop stays: the size of the figure, the phase of the game and the
    // finding that the microphone is ready. The layer policy, the voice mode and the blocks went
    // with the user.
    EXPECT_EQ(record["windowShell"]["anchorPresentation"]["mode"], Json("character")) << "as its window is";
    EXPECT_EQ(record["presence"]["gameflowPhase"], Json("Lobby"));
    EXPECT_EQ(record["audioIngress"]["mode"], Json("muted"));
    EXPECT_EQ(record["audioIngress"]["muteControlObserved"], Json(false));
    EXPECT_EQ(record["audioIngress"]["preflightStatus"], Json("ready"));
    EXPECT_EQ(record["railGovernor"]["blockReasons"], Json::array()) << "what held back the last one";
}

TEST_F(CompanionStore, WhateverStrangersSendItCanBeWritten) {
    const Json patch = parsed(R"({"gatewayCode": "901", "queuePosition": 3, "waitMinutes": "7",
        "sessionWsConnected": "yes", "sessionWsLastDispatchAtMs": "1712345678901", "sessionWsDispatchCount": 5,
        "companionRuntimeActivationReasons": ["a", "b"], "presenceNativeWorkerStatus": "running"})");
    // A fixed seed gives the same sequence in each run, so a failure can be repeated.
    std::minstd_rand chance(52);
    for (int i = 0; i < 10'000; ++i) {
        // Each round disturbs a new copy of the patch, but the store is the same throughout, so a
        // bad value taken in one round could still show in a later one.
        Json disturbed = patch;
        disturb(disturbed, chance);
        store_patch_session_transport(store, disturbed);
        const Json session = store.read([](const RuntimeRecord& record) { return record.session.to_json(); });
        const Json& context = session["transportContext"];
        ASSERT_EQ(context.size(), 142u) << disturbed.to_text();
        // A position that cannot be read as a number counts as 0 here; one of 2 to the power of 32
        // or more fails.
        ASSERT_LT(context["queuePosition"].as_u64().value_or(0), 1ull << 32) << disturbed.to_text();
        // The written text has to parse back to an equal value, which catches whatever was stored
        // but cannot be carried by JSON.
        ASSERT_EQ(parse_json(session.to_text()), session) << disturbed.to_text();
    }
}

}
}
