/*
 * Checks how overlay windows are made, shown, hidden and kept above others, and who gets the
 * mouse. The factory acts on windows of the test's application, and the tests read the outcome
 * from each window's options and facts or from the counted native calls. Phase, settings and
 * tracked window are read when the factory acts, so a test changes them first and calls it again
 * to see the effect. The last parts follow failures, from a lost page or a window that couldn't be
 * made to the offer of a restart.
 */
#include "services/overlays/windows/window_factory.hpp"
#include <gmock/gmock.h>
#include "platform/web_view/window_state.hpp"
#include "services/bridge/game_window.hpp"
#include "services/diagnostics/webview_failures.hpp"
#include "services/overlays/overlay_test.hpp"
#include "support/captured.hpp"

namespace tarnivel::overlays {
namespace {

using testing::ElementsAre;

class Factory : public OverlayTest {
protected:
    // What was done to a window in the current minute: show, hide, topmost, mouse, placement.
    std::vector<std::int64_t> calls(std::string_view label) {
        const Json snapshot = factory.native_calls().overlay_native_calls_snapshot();
        std::vector<std::int64_t> counts;
        for (const Json& window : snapshot["windows"].items()) {
            if (window["label"] != Json(label)) continue;
            // Five minutes are kept with the oldest first, so index 4 is the current one. The
            // result has the order of this list: 0 is show, 1 hide, 3 the mouse. A label that
            // isn't in the snapshot gives an empty result.
            for (const char* kind : {"show", "hide", "topmost", "mouseIgnored", "placement"})
                counts.push_back(window["minutes"][4][kind].as_i64().value());
        }
        return counts;
    }
};

TEST_F(Factory, MakesWindowsThatLeaveTheGameAlone) {
    ASSERT_TRUE(settings.commit_setting_value("draftBpPinned", false));
    // A text where true or false belongs doesn't unpin the panel: in the table below it stays on
    // top, unlike the one set to false.
    ASSERT_TRUE(settings.commit_setting_value("draftTeamPinned", "no"));
    struct Case {
        const char* label;
        LogicalSize least;
        bool resizable = true, on_top = true;
        std::size_t scripts = 2;
    };
    // The main overlay gets one script more than the others. "init()" has to be the last of them
    // for every window.
    const Case cases[] = {
        {"overlay-main", {120, 80}, true, true, 3},
        {"overlay-lane", {320, 40}},
        {"overlay-bp-queue", {240, 24}},
        {"overlay-draft-bp", {320, 400}, false, false},
        {"overlay-draft-team", {320, 400}, false},
    };
    for (const Case& c : cases) {
        const WebWindow window = create(c.label);
        const WindowOptions& options = window.state()->options;
        EXPECT_EQ(options.title, std::string("Tarnivel — ") + c.label);
        EXPECT_EQ(options.minimum_size, c.least) << c.label;
        EXPECT_EQ(options.resizable, c.resizable) << c.label;
        EXPECT_EQ(options.always_on_top, c.on_top) << c.label;
        EXPECT_EQ(options.scripts.size(), c.scripts) << c.label;
        EXPECT_EQ(options.scripts.back(), "init()") << c.label;
        EXPECT_TRUE(options.overlay && options.transparent && !options.takes_focus && !options.visible) << c.label;
        // Even when asked to raise it, an unpinned panel stays where it is.
        factory.reassert_overlay_topmost(window, true);
        EXPECT_EQ(window.is_always_on_top(), c.on_top) << c.label;
        // The different rectangle is ignored: the label alone decides, and the window that exists
        // comes back.
        EXPECT_EQ(create(c.label, {0, 0, 1, 1}), window) << "there is one already";
    }
}

TEST_F(Factory, HasUnpinnedPanelsFollowTheClient) {
    const WebWindow panel = create("overlay-draft-bp"), lane = create("overlay-lane");
    EXPECT_GT(panel.state()->options.layer, lane.state()->options.layer);
    state.area<bridge::TrackedWindow>().lock()->latest =
        WindowInfo{.handle = "0x2a", .process_name = "LeagueClientUx.exe"};
    // The handle is tracked as text, "0x2a", and arrives at the window as the number 0x2a.
    EXPECT_TRUE(factory.set_overlay_topmost(panel, false));
    EXPECT_EQ(panel.state()->facts.lock()->stays_above, 0x2aU);

    ASSERT_TRUE(settings.commit_setting_value("draftBpPinned", false));
    state.area<bridge::TrackedWindow>().lock()->latest->handle = "0x2b";
    // The client has a new handle by now, and reasserting has to pick it up instead of keeping the
    // old one. The lane panel follows nobody, so its value stays 0.
    factory.reassert_overlay_topmost(panel, true);
    factory.reassert_overlay_topmost(lane, true);
    EXPECT_EQ(panel.state()->facts.lock()->stays_above, 0x2bU);
    EXPECT_EQ(panel.is_always_on_top(), false);
    EXPECT_EQ(lane.state()->facts.lock()->stays_above, 0U);
}

TEST_F(Factory, ShowsAndHides) {
    const WebWindow lane = create("overlay-lane");
    launcher_active = true;
    // Refused while the launcher is active, and the window stays hidden; the same call works once
    // the launcher is done.
    EXPECT_EQ(factory.show_overlay_window(lane, false).error().text(), still_starting);
    EXPECT_EQ(lane.is_visible(), false);
    launcher_active = false;
    EXPECT_TRUE(factory.show_overlay_window(lane, false));
    EXPECT_EQ(lane.is_visible(), true);
    EXPECT_EQ(lane.is_click_through(), false);
    // Kept to compare with the counts after the second show, which must not reach the system
    // again.
    const auto after_show = calls("overlay-lane");
    EXPECT_EQ(after_show[0], 1);
    EXPECT_EQ(after_show[3], 1);
    EXPECT_TRUE(factory.show_overlay_window(lane, false));
    EXPECT_EQ(calls("overlay-lane"), after_show) << "nothing is done twice";

    EXPECT_TRUE(factory.hide_registered_overlay_window("overlay-lane"));
    // Hiding a hidden window succeeds without another native call, so the count below is still 1.
    EXPECT_TRUE(factory.hide_registered_overlay_window("overlay-lane"));
    EXPECT_EQ(lane.is_visible(), false);
    // A hidden window lets the mouse through again, although it was shown with the mouse accepted.
    EXPECT_EQ(lane.is_click_through(), true);
    EXPECT_EQ(calls("overlay-lane")[1], 1);
    EXPECT_EQ(factory.hide_registered_overlay_window("overlay-none").error().text(),
              "overlay window not registered: overlay-none");

    ASSERT_TRUE(lane.destroy());
    // The error names the mouse policy of before_show: the mouse is settled before the window is
    // shown, and a failure there stops the show.
    EXPECT_EQ(factory.show_overlay_window(lane, false).error().text(),
              "retry overlay mouse policy during before_show: set_ignore_cursor_events on overlay-lane: window closed");
}

TEST_F(Factory, LeavesTheMouseToTheGameDuringAMatch) {
    struct Case {
        const char* label;
        const char* phase;
        bool requested, ignored;
    };
    // The main overlay follows the request in the draft but ignores the mouse in the match phases
    // whatever is asked. The lane panel may take it even then, and the economy panel doesn't take
    // it even in the lobby.
    const Case cases[] = {
        {"overlay-main", "ChampSelect", false, false}, {"overlay-main", "ChampSelect", true, true},
        {"overlay-main", "GameStart", false, true},    {"overlay-main", "Reconnect", false, true},
        {"overlay-lane", "InProgress", false, false},  {"overlay-economy", "Lobby", false, true},
    };
    for (const Case& c : cases) {
        set_phase(c.phase);
        const WebWindow window = create(c.label);
        EXPECT_TRUE(factory.apply_overlay_mouse_policy(window, c.requested));
        EXPECT_EQ(window.is_click_through(), c.ignored) << c.label << " " << c.phase;
    }

    // Not an overlay by its label, so the reapplying below must pass it over.
    const WebWindow other = application.create_window({.label = "companion"}).value();
    ASSERT_TRUE(application.window("overlay-lane")->show());
    // With false, the visible lane panel goes on taking the mouse; with true, it has to let it
    // through as well.
    EXPECT_THAT(factory.reapply_overlay_mouse_policies(false).applied,
                ElementsAre("overlay-main", "overlay-lane", "overlay-economy"));
    EXPECT_EQ(application.window("overlay-lane")->is_click_through(), false);
    factory.reapply_overlay_mouse_policies(true);
    EXPECT_EQ(application.window("overlay-lane")->is_click_through(), true);
    EXPECT_EQ(other.is_click_through(), false);
}

TEST_F(Factory, ForgetsThePanelsOfAPageThatHasGone) {
    set_phase("InProgress");
    const WebWindow main = create("overlay-main");
    const auto areas = [&] { return main.state()->facts.lock()->visible_areas; };
    factory.set_main_overlay_panels(main, {{1, 2, 3, 4}});
    EXPECT_EQ(areas(), (std::vector<Bounds>{{1, 2, 3, 4}}));
    // A new load means that the page which reported the panels is gone. The list becomes empty,
    // not unset, so nothing shows until the new page reports its own.
    main.state()->tell(WindowEvent::Kind::load_started);
    EXPECT_EQ(areas(), std::vector<Bounds>());
}

TEST_F(Factory, CoversNothingOnceTheMatchBeginsThoughTheGameIsBehindOthers) {
    set_phase("ChampSelect");
    const WebWindow main = create("overlay-main");
    const auto areas = [&] { return main.state()->facts.lock()->visible_areas; };
    EXPECT_TRUE(factory.show_overlay_window(main, false));
    // No list at all in the draft, which is different from the empty list expected once the match
    // runs.
    EXPECT_EQ(areas(), std::nullopt);
    set_phase("InProgress");
    // Applying the mouse policy is enough to empty the list; the window isn't shown again after
    // the phase changes.
    EXPECT_TRUE(factory.apply_overlay_mouse_policy(main, true));  // as for every overlay that stays
    EXPECT_EQ(areas(), std::vector<Bounds>());
}

TEST_F(Factory, NothingIsSeenOfAPanelUntilItsPageHasDrawnIt) {
    for (const char* label :
         {"overlay-economy", "overlay-lane", "overlay-postgame", "overlay-mayhem", "overlay-mayhem-draft"})
        EXPECT_EQ(create(label).state()->facts.lock()->visible_areas, std::vector<Bounds>()) << label;
}

TEST_F(Factory, CountsWhatWasDoneToAWindowByTheMinute) {
    // This time is 40 seconds into a minute. Two minutes later it is 1'750'000'120'000, and the
    // minute around it began at 1'750'000'080'000, the start expected below.
    clock.set_unix_ms(1'750'000'000'000);
    NativeCalls& counted = factory.native_calls();
    counted.record_overlay_native_call("overlay-build", NativeCallKind::placement);
    clock.advance(2min);
    counted.record_overlay_native_call("overlay-build", NativeCallKind::hide);
    counted.record_overlay_native_call("overlay-build", NativeCallKind::hide);
    const Json snapshot = counted.overlay_native_calls_snapshot();
    const Json& minutes = snapshot["windows"][3]["minutes"];
    EXPECT_EQ(snapshot["windows"].size(), 9u);
    EXPECT_EQ(minutes.size(), 5u);
    // Two minutes before the current one, so at 4 - 2 = 2.
    EXPECT_EQ(minutes[2]["placement"].as_i64(), 1);
    EXPECT_EQ(minutes[4]["hide"].as_i64(), 2);
    EXPECT_EQ(minutes[4]["minuteStartUnixMs"].as_i64(), 1'750'000'080'000);
    // Six minutes is more than the five that are kept, so the earlier counts have dropped out. The
    // window is still listed, with zeros.
    clock.advance(6min);
    EXPECT_EQ(calls("overlay-build"), (std::vector<std::int64_t>{0, 0, 0, 0, 0}));
}

TEST_F(Factory, OffersANewStartOnceAfterTheMatch) {
    const test::CapturedLog log;
    HostFailures& failures = factory.host_failures();
    EXPECT_FALSE(failures.overlay_host_failed("overlay-main"));
    // There is no failure yet, so the lobby opens no offer; the count of 0 further down covers
    // this call too.
    failures.offer_overlay_restart(GamePhase::lobby);
    failures.record_overlay_host_failure("overlay-main");
    failures.record_overlay_host_failure("overlay-lane");
    EXPECT_TRUE(failures.overlay_host_failed("overlay-lane"));
    EXPECT_FALSE(failures.overlay_host_failed("overlay-build"));
    // The first failure makes the offer pending and the second is logged apart, so two lost
    // windows lead to a single offer.
    EXPECT_EQ(log.count("restart offer pending"), 1);
    EXPECT_EQ(log.count("another overlay window was not created"), 1);

    for (const GamePhase phase : {GamePhase::in_progress, GamePhase::game_start, GamePhase::reconnect})
        failures.offer_overlay_restart(phase);
    EXPECT_EQ(log.count("restart offer opened"), 0);
    // The end of the game opens the offer, and the lobby after it must not open it a second time.
    for (const GamePhase phase : {GamePhase::end_of_game, GamePhase::lobby}) failures.offer_overlay_restart(phase);
    EXPECT_EQ(log.count("restart offer opened"), 1);

    // A refusal asks for no restart; agreeing passes on the reason.
    failures.answer_overlay_host_restart_offer(false);
    EXPECT_TRUE(restarts.empty());
    failures.answer_overlay_host_restart_offer(true);
    EXPECT_THAT(restarts, ElementsAre("overlay_host_failure"));
}

TEST_F(Factory, HasFailuresOfItsPagesNoticed) {
    diagnostics::WebviewFailures failures(clock);
    // Has to be lent before the windows are made, since watching begins with them.
    managed.lend(failures);
    const WebWindow overlay = create("overlay-main");
    create("overlay-bp-queue");
    const Json watched = failures.snapshot()["surfaces"];
    EXPECT_EQ(watched["overlay-main"]["observerStatus"], "observing");
    // The queue panel was made too but isn't watched, so the main overlay is the one surface
    // listed.
    EXPECT_EQ(watched.size(), 1u);

    const auto end_process = [&](const char* reason) {
        WindowEvent ended{.kind = WindowEvent::Kind::process_ended, .reason = reason};
        overlay.state()->tell(ended);
        return failures.snapshot()["failureCount"];
    };
    EXPECT_EQ(end_process("terminated"), 0) << "by the program itself";
    EXPECT_EQ(end_process("crashed"), 1);
    // A lost page counts as a failure of the window itself, which is what makes a restart be
    // offered.
    overlay.state()->tell(WindowEvent::Kind::page_lost);
    EXPECT_TRUE(factory.host_failures().overlay_host_failed("overlay-main")) << "the player is offered a new start";
}

TEST(LoadFailurePage, CantBeLeftByItsAddress) {
    const std::string page = overlay_load_failure_page("tarnivel://localhost/</script><b>\"");
    EXPECT_NE(page.find(R"(const page = "tarnivel://localhost/\u003c/script>\u003cb>\"";)"), page.npos);
    // No placeholder of the template may be left in the finished page.
    EXPECT_EQ(page.find("__TARN"), page.npos);
}

}
}
