/*
 * Runs whole orchestrator passes against a scripted desktop and checks what they do to the windows
 * and tell the pages. A test changes the bridge state or the settings, runs a pass and then looks
 * at three things: the recorded desktop calls, the events sent to the main overlay, and the
 * runtime snapshot kept in OverlayState. Passes remember what they did before, so a change takes
 * effect once and a quiet pass does nothing. The last test works without a further pass and checks
 * the exit guard, which needs only the desktop and the state.
 */
#include "services/overlays/orchestrator/orchestrator_pass.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/player_inspector.hpp"
#include "services/overlays/content/build_preferences.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/orchestrator/exit_guard.hpp"
#include "services/overlays/scripted_desktop.hpp"
#include "services/settings/settings.hpp"
#include "support/captured.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr LogicalRect game_place{100, 50, 1280, 720};

struct Orchestrator : testing::Test {
    // Signs the user in and makes one pass before the match. Its calls and events are thrown away,
    // so that a test sees only what its own changes cause. The main window exists already, which
    // is why no test here expects it to be created.
    Orchestrator() {
        set("authSession", R"({"token":"t"})");
        desktop.places["overlay-main"] = game_place;
        desktop.windows["overlay-main"] = {};
        pass.run();
        take_reasons();
        desktop.take();
    }

    void set(std::string_view key, std::string_view value) {
        settings.commit_setting_value(key, parsed(value)).value();
    }
    // Replaces the phase, the map and the tracked window, but leaves the queue id and the augment
    // data as they are. Nothing reacts until the next pass.
    void play(std::string_view phase, std::int64_t map = 11) {
        const auto inner = state.inner.lock();
        inner->raw_gameflow_phase = phase;
        inner->map_id = map;
        state.area<bridge::TrackedWindow>().lock()->latest = WindowInfo{.process_name = "League of Legends.exe",
                                                                        .kind = "game",
                                                                        .is_foreground = true,
                                                                        .bounds = {100, 50, 1280, 720}};
    }
    // Of the snapshots that the main overlay's page got since the last call
    std::vector<std::string> take_reasons() {
        std::vector<std::string> reasons;
        // Empties the whole list of events, also those of other names, so whatever else a test
        // wants to see must be read before.
        for (const auto& [event, payload] : std::exchange(desktop.events, {}))
            if (event == "main overlay-runtime-snapshot") reasons.emplace_back(payload["reason"].as_text().value());
        return reasons;
    }
    Json snapshot() const { return state.area<OverlayState>().lock()->overlay_runtime_snapshot; }
    bool is_shown(std::string_view label = "overlay-main") const {
        return desktop.overlay_visibility_state(label) == OverlayDesktop::Visibility::visible;
    }

    test::TemporaryFolder folder;
    ManualClock clock;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    bridge::BridgeState state{clock};
    ScriptedDesktop desktop;
    TaskPool tasks{clock};
    WindowMemoryStore memories{settings, tasks};
    Workspace workspace{clock};
    DraftPanelProjectionStore draft_views;
    BuildPreferences build_preferences{settings, clock, state.scoreboard_key_notify, [](auto&&...) {}};
    OrchestratorPass pass{{desktop, state, settings, memories, workspace, draft_views, build_preferences}};
};

TEST_F(Orchestrator, ShowsTheOverlayForAMatchAndTakesItAway) {
    play("InProgress");
    pass.run();
    EXPECT_TRUE(is_shown());
    EXPECT_THAT(take_reasons(), ElementsAre("phase_transition"));
    EXPECT_EQ(snapshot()["presentation"], Json("live_minimal"));
    EXPECT_EQ(snapshot()["visibleOverlays"], parsed(R"(["overlay-main"])"));
    EXPECT_EQ(snapshot()["boundsKeys"], parsed(R"({"overlay-main":"overlay-main:rift:ingame"})"));

    desktop.take();
    // One second of passes without a change may neither touch a window nor send a snapshot.
    for (int i = 0; i < 10; ++i, clock.advance(100ms)) pass.run();
    EXPECT_THAT(desktop.take(), IsEmpty()) << "nothing has changed";
    EXPECT_THAT(take_reasons(), IsEmpty());

    play("EndOfGame");
    pass.run();
    EXPECT_FALSE(is_shown());
    EXPECT_EQ(snapshot()["scene"], Json("hidden"));
}

TEST_F(Orchestrator, KeepsTheOverlayOnTheGame) {
    play("InProgress");
    pass.run();
    desktop.take();
    const auto move_game = [&](int x) {
        state.area<bridge::TrackedWindow>().lock()->latest->bounds.x = x;
        pass.run();
        return desktop.take();
    };
    // One pixel is ignored. At 102 the game is two pixels from the overlay at 100, though only one
    // from where it was last seen, so the small steps can't add up to a lasting gap.
    EXPECT_THAT(move_game(101), IsEmpty());
    EXPECT_THAT(move_game(102), ElementsAre("move main"));
    EXPECT_EQ(desktop.windows["overlay-main"].place.rect.x, 102);
}

TEST_F(Orchestrator, HidesEverythingFromWhoSignsOut) {
    play("InProgress");
    pass.run();
    take_reasons();
    set("authSession", "null");
    pass.run();
    EXPECT_FALSE(is_shown());
    EXPECT_THAT(take_reasons(), ElementsAre("auth_required"));
    EXPECT_EQ(snapshot()["authRequired"], Json(true));
    EXPECT_EQ(snapshot()["scene"], Json("hidden"));
}

TEST_F(Orchestrator, FollowsTheUsersHand) {
    play("InProgress");
    pass.run();
    take_reasons();
    // This is the user's own hiding. The overlay stays in desiredOverlays below, since the match
    // still calls for it, and only its showing is held back.
    state.area<OverlayState>().lock()->manually_hidden_overlays.insert("overlay-main");
    pass.run();
    EXPECT_FALSE(is_shown());
    EXPECT_THAT(take_reasons(), ElementsAre("manual_visibility"));
    EXPECT_EQ(snapshot()["manualHidden"], Json(true));
    EXPECT_EQ(snapshot()["scene"], Json("hidden"));
    EXPECT_EQ(snapshot()["desiredOverlays"], parsed(R"(["overlay-main"])"));

    play("EndOfGame");
    // This pass has to run between the two phases. The choice to hide lasts for one match, and
    // without it the orchestrator would not see that the match had ended.
    pass.run();
    play("InProgress");
    pass.run();
    EXPECT_TRUE(is_shown()) << "the next match begins as usual";
}

TEST_F(Orchestrator, GivesTheMouseBackWhenAsked) {
    play("InProgress");
    pass.run();
    desktop.take();
    take_reasons();
    state.area<OverlayState>().lock()->overlay_main_mouse_ignored = false;
    pass.run();
    // Both calls come from one change of the flag. The second pass finds the policy already
    // applied and sends no further snapshot.
    EXPECT_THAT(desktop.take(), ElementsAre("accept mouse all", "script main"));
    EXPECT_THAT(take_reasons(), ElementsAre("mouse_policy"));
    pass.run();
    EXPECT_THAT(take_reasons(), IsEmpty());
}

TEST_F(Orchestrator, TellsThePageOnceThatTheScoreboardIsHeld) {
    play("InProgress");
    const auto told = [&] {
        std::vector<bool> held;
        for (const auto& [event, payload] : std::exchange(desktop.events, {}))
            if (event == "main overlay-tab-hold-update") held.push_back(payload["held"].as_bool().value());
        return held;
    };
    // The flag is set before four passes, but only its two changes, to true and back to false, are
    // told to the page.
    for (const bool held : {true, true, false, false}) {
        state.area<OverlayState>().lock()->scoreboard_key_held = held;
        pass.run();
    }
    EXPECT_THAT(told(), ElementsAre(true, false));
}

TEST_F(Orchestrator, HandsAHiddenStartOverToTheMayhemPanel) {
    set("activeVisualConfig", R"({"overlaySurfaceVisuals":{"mayhem-build":{"startHidden":true}}})");
    play("GameStart", 12);
    state.inner.lock()->queue_id = 2400;
    pass.run();
    EXPECT_FALSE(is_shown());
    EXPECT_THAT(state.area<OverlayState>().lock()->manually_hidden_overlays, ElementsAre("overlay-main"));

    // Set directly and not with play(), whose default map would replace 12 by 11.
    state.inner.lock()->raw_gameflow_phase = "InProgress";
    pass.run();
    EXPECT_TRUE(is_shown());
    EXPECT_THAT(state.area<OverlayState>().lock()->manually_hidden_overlays, ElementsAre("mayhem-build"));
    EXPECT_EQ(snapshot()["mayhemBuildVisible"], Json(false));
    EXPECT_EQ(snapshot()["mayhemBuildInitialPosition"], parsed(R"({"x":882.0,"y":150.0})"));
}

TEST_F(Orchestrator, GivesUpOnAWindowForAsLongAsTheMatchLasts) {
    desktop.show_failure = "no";
    const auto tries = [&] {
        // Ten seconds of passes are long enough for the four tries and show that no fifth one
        // follows.
        for (int i = 0; i < 100; ++i, clock.advance(100ms)) pass.run();
        return std::ranges::count(desktop.take(), "show main");
    };
    play("InProgress", 12);
    state.inner.lock()->queue_id = 2400;
    EXPECT_EQ(tries(), 4);
    // The augments arrive within the same match, so they must not open a new round of tries. The
    // snapshot checked below proves that the offer was taken in and not merely overlooked.
    state.inner.lock()->mayhem_overlay_data = parsed(R"({"presentation":"overlay_mayhem_augments","currentAugments":[1],
                   "runtime":{"debug":{"overlayBounds":{"x":300,"y":200,"width":500,"height":300}}}})");
    EXPECT_EQ(tries(), 0) << "an offer of augments is no other match";
    EXPECT_EQ(snapshot()["mayhemAugmentReady"], Json(true));
    // The change of phase starts the counting again, even though the map and the queue stay the
    // same.
    play("Reconnect", 12);
    EXPECT_EQ(tries(), 4);
}

TEST_F(Orchestrator, FollowsCardsThatMoveWhileTheirWindowIsBroughtUp) {
    const auto offer_at = [this](double x) {
        // The doubled braces are how fmt writes a single one; the lone pair takes x.
        state.inner.lock()->mayhem_overlay_data =
            parsed(fmt::format(R"({{"presentation":"overlay_mayhem_augments","currentAugments":[1],
                "runtime":{{"debug":{{"overlayBounds":{{"x":{},"y":200,"width":500,"height":300}}}}}}}})",
                               x));
        // The desktop's place has to move together with the reported bounds, as the cards and
        // their window belong together.
        desktop.places["overlay-mayhem"] = {x, 200, 500, 300};
    };
    play("InProgress", 12);
    state.inner.lock()->queue_id = 2400;
    offer_at(300);
    // The cards move from 300 to 400 in the middle of the show call, after the pass has worked out
    // a place for the window. A later pass has to notice that and correct it, hence the three
    // passes.
    desktop.while_showing = [&](std::string_view label) {
        if (label == "overlay-mayhem") offer_at(400);
    };
    for (int i = 0; i < 3; ++i) pass.run();
    ASSERT_TRUE(is_shown("overlay-mayhem"));
    EXPECT_EQ(desktop.placement("overlay-mayhem")->rect, (LogicalRect{400, 200, 500, 300}));
}

TEST_F(Orchestrator, ForgetsTheDraftOnceItIsOver) {
    // Runs a pass first, since it is the pass that drops the draft, and then asks for the view
    // under the same session key.
    const auto known = [&] {
        pass.run();
        return !draft_views.panel_view("draft-7", 0, {}).is_null();
    };
    play("ChampSelect");
    draft_views.replace({.session_key = "draft-7"});
    EXPECT_TRUE(known());
    play("InProgress");
    EXPECT_FALSE(known());
}

TEST_F(Orchestrator, SaysWhatHeldItUp) {
    test::CapturedLog log;
    // Each event sent costs a second, just enough to count as slow. The single log line names the
    // step in which the events go out.
    desktop.while_telling = [this] { clock.advance(1s); };
    play("InProgress");
    pass.run();
    EXPECT_EQ(log.count("step=postgame_recovery_and_snapshot"), 1);
    EXPECT_EQ(log.count("slow lifecycle section"), 1);
}

TEST_F(Orchestrator, IsGuardedWhenItHangs) {
    play("InProgress");
    pass.run();
    desktop.windows["overlay-postgame"].visibility = OverlayDesktop::Visibility::visible;
    // Leaves an inspector open that the hanging pass would have had to close. In a match the guard
    // releases it and keeps the main overlay.
    bridge::set_player_inspector_holder(state, "overlay-draft-team", true);
    run_exit_guard_pass(desktop, state);
    EXPECT_TRUE(is_shown());
    EXPECT_FALSE(bridge::is_player_inspector_active(state));

    play("EndOfGame");
    // After the match the guard takes the main overlay away by itself. The postgame window has
    // outlasted both guard passes.
    run_exit_guard_pass(desktop, state);
    EXPECT_FALSE(is_shown());
    EXPECT_TRUE(is_shown("overlay-postgame"));
}

}
}
