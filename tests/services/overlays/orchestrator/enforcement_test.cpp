/*
 * Checks the passes that bring the actual windows in line with the set of desired ones. Each pass
 * looks at the desktop, the phase in the bridge and the user's own choices, then shows or hides
 * what differs. The scripted desktop records the calls made to it, and take() hands them out and
 * empties the record. Failures are slowed down and finally given up, and the manual clock makes
 * those pauses exact.
 */
#include "services/overlays/orchestrator/enforcement.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/scripted_desktop.hpp"
#include "support/captured.hpp"

namespace tarnivel::overlays {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Enforcement : testing::Test {
    Enforcement() {
        bridge.inner.lock()->raw_gameflow_phase = "InProgress";
        desktop.places["overlay-main"] = {100, 50, 1280, 720};
    }
    // The phase given here is fixed, so a test that wants another one changes the raw phase in the
    // bridge.
    void pass() { enforcement.enforce_desired_overlay_visibility(GamePhase::in_progress, desired); }
    bool is_shown() const {
        return desktop.overlay_visibility_state("overlay-main") == OverlayDesktop::Visibility::visible;
    }

    ManualClock clock;
    bridge::BridgeState bridge{clock};
    ScriptedDesktop desktop;
    OverlayReveal reveal{desktop, bridge};
    OverlayEnforcement enforcement{desktop, reveal, bridge};
    LabelSet desired{"overlay-main"};
};

TEST_F(Enforcement, TriesFourTimesAndAgainInAnotherPlace) {
    desktop.show_failure = "no";
    std::vector<int> tries;
    // Makes a pass every 50 ms and notes when the window was tried. The times count from the start
    // of the run, while the clock goes on between runs.
    const auto run = [&](int from, int to) {
        for (int ms = from; ms < to; ms += 50, clock.advance(50ms)) {
            pass();
            for (const std::string& what : desktop.take())
                if (what == "show main") tries.push_back(ms);
        }
    };
    run(0, 60'000);
    // The pauses grow from 250 to 1000 and 3000 ms, and after the fourth failure the rest of the
    // minute passes without a try.
    EXPECT_THAT(tries, ElementsAre(0, 250, 1250, 4250));

    tries.clear();
    desktop.places["overlay-main"].x += 1;
    run(0, 1000);
    EXPECT_THAT(tries, IsEmpty());
    // One pixel was not enough for a fresh start, but now it is two from where the tries failed.
    // The comparison is thus with that place and not with the last pass.
    desktop.places["overlay-main"].x += 1;
    run(0, 10'000);
    EXPECT_THAT(tries, ElementsAre(0, 250, 1250, 4250));
}

TEST_F(Enforcement, WaitsForTheMainWindowWithoutCounting) {
    test::CapturedLog log;
    desktop.show_failure = "main window is still starting";
    // These are 30 seconds of failures. Had they counted as tries, the window would have been
    // given up after about four seconds and the pass below could not show it.
    for (int i = 0; i < 300; ++i, clock.advance(100ms)) pass();
    EXPECT_EQ(log.count("restoring visibility"), 1);
    desktop.show_failure.clear();
    pass();
    EXPECT_TRUE(is_shown());
    EXPECT_EQ(log.count("overlay reveal receipt"), 1);
    EXPECT_THAT(enforcement.visible(), ElementsAre("overlay-main"));
}

TEST_F(Enforcement, WaitsForTheGamesWindow) {
    // Without a place for the overlay a pass does not touch the desktop and uses up no try, so the
    // first pass with a place succeeds at once.
    desktop.places.clear();
    for (int i = 0; i < 100; ++i, clock.advance(100ms)) pass();
    EXPECT_THAT(desktop.take(), IsEmpty());
    desktop.places["overlay-main"] = {100, 50, 1280, 720};
    pass();
    EXPECT_THAT(desktop.take(), ElementsAre("create main", "show main"));
}

TEST_F(Enforcement, BringsBackWhatSomethingElseHid) {
    pass();
    EXPECT_TRUE(is_shown());
    desktop.take();
    // Changes the state behind the enforcement's back, so the pass must ask the desktop instead of
    // trusting what it did last.
    desktop.windows["overlay-main"].visibility = OverlayDesktop::Visibility::hidden;
    pass();
    EXPECT_THAT(desktop.take(), ElementsAre("show main"));
}

TEST_F(Enforcement, LeavesToTheUserWhatHeHid) {
    pass();
    bridge.area<OverlayState>().lock()->manually_hidden_overlays.insert("overlay-main");
    pass();
    pass();
    EXPECT_FALSE(is_shown());
    EXPECT_THAT(enforcement.visible(), IsEmpty());
    bridge.area<OverlayState>().lock()->manually_hidden_overlays.clear();
    pass();
    EXPECT_TRUE(is_shown());
}

TEST_F(Enforcement, HidesWhatHasNoBusinessThere) {
    desktop.windows["overlay-economy"].visibility = OverlayDesktop::Visibility::visible;
    pass();
    EXPECT_THAT(desktop.take(), ElementsAre("hide economy", "create main", "show main"));
    desired.clear();
    enforcement.reapply_overlay_visibility(GamePhase::lobby, desired);
    EXPECT_THAT(desktop.take(), ElementsAre("hide main"));
    EXPECT_THAT(enforcement.visible(), IsEmpty());
}

TEST_F(Enforcement, HidesAWindowThatWouldKeepTheMouse) {
    pass();
    desktop.take();
    desktop.policy_failure = "no";
    pass();
    EXPECT_FALSE(is_shown());
    EXPECT_THAT(desktop.take(), ElementsAre("hide main"));
    pass();
    EXPECT_THAT(desktop.take(), IsEmpty());  // not before its pause is over
}

TEST_F(Enforcement, ShowsNothingOutOfPlace) {
    // The raw phase wins over the in_progress that pass() hands in.
    bridge.inner.lock()->raw_gameflow_phase = "EndOfGame";
    pass();
    EXPECT_THAT(desktop.take(), IsEmpty());
}

}
}
