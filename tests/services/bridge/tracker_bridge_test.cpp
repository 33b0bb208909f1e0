/*
 * Checks how window events from the tracker reach the state, the pages and the timeline of the
 * game's process. handle_tracker_event keeps the latest window and sends each event here to the
 * tap; GameProcessWatch reads that window in a task of its own and records the start and end of
 * the process. The timeline behind game_window_process_timeline is shared by the whole test
 * program and not part of a BridgeState, so the tests look at its tail or compare its size and
 * don't expect it to be empty.
 */
#include "services/bridge/tracker_bridge.hpp"
#include <gmock/gmock.h>
#include "platform/system/child_process.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/tracker_bridge/diagnostics.hpp"
#include "services/settings/settings.hpp"
#include "support/patience.hpp"

namespace tarnivel::bridge {
namespace {

using testing::ElementsAre;

// The odd capitals in the process name are no obstacle: a window made here counts as the game's.
WindowInfo game_window(std::uint32_t pid, std::string handle = "0x1") {
    return {.handle = std::move(handle), .process_id = pid, .process_name = "league of legends.EXE", .kind = "game"};
}

std::vector<std::string> recent_kinds(std::size_t count) {
    // Kept in a variable because the events below are looked at in place, inside this document.
    const Json timeline = game_window_process_timeline();
    const auto recent = timeline["recent"].items();
    std::vector<std::string> kinds;
    // A shorter timeline gives what it has; asking last() for more than there is would be out of
    // range.
    for (const Json& event : recent.last(std::min(count, recent.size())))
        kinds.emplace_back(event["kind"].as_text().value());
    return kinds;
}

std::string last_kind() {
    const auto kinds = recent_kinds(1);
    return kinds.empty() ? "" : kinds[0];
}

// The clock comes first because the state and the task pool are built on it. The list of events
// needs no lock, as the tracker's events are handled on the test's own thread.
struct TrackerBridgeTest : testing::Test {
    ManualClock clock;
    BridgeState state{clock};
    settings::Settings settings{"/nowhere/settings.json", settings::SettingsDocument()};
    std::vector<std::string> events;
    Application application{{}};
    TaskPool tasks{clock};
    ServiceContext context{application, state, settings, tasks};

    void SetUp() override {
        application.managed().manage(
            std::make_shared<AllWindowEventTap>(AllWindowEventTap{[this](std::string_view channel, const Json& event) {
                events.push_back(fmt::format("{} {}", channel, *event["kind"].as_text()));
            }}));
    }
};

TEST_F(TrackerBridgeTest, KeepsTheWindowAndTellsThePages) {
    // Only the process name differs, the kind is still "game". The window is kept as the latest,
    // but the timeline doesn't grow, so it is the name that decides there.
    WindowInfo client = game_window(1);
    client.process_name = "LeagueClientUx.exe";
    const auto before = game_window_process_timeline()["recent"].size();
    handle_tracker_event(context, {.kind = "target-found", .target = client});
    EXPECT_EQ(state.area<TrackedWindow>().lock()->latest, client);
    EXPECT_EQ(game_window_process_timeline()["recent"].size(), before);

    // An error of the tracker is passed on to the pages but doesn't clear the window; only its
    // loss does.
    handle_tracker_event(context, {.kind = "native-fatal", .fatal_code = "display"});
    EXPECT_TRUE(state.area<TrackedWindow>().lock()->latest);
    handle_tracker_event(context, {.kind = "target-lost", .previous_target = game_window(1)});
    EXPECT_FALSE(state.area<TrackedWindow>().lock()->latest);
    EXPECT_THAT(recent_kinds(1), ElementsAre("target-lost"));
    EXPECT_THAT(events, ElementsAre("overlay-target-changed target-found", "overlay-target-changed native-fatal",
                                    "overlay-target-changed target-lost"));
}

TEST_F(TrackerBridgeTest, FollowsTheGameOnlyDuringAMatch) {
    // The first kind is the one looked for first. A reconnect counts as being in the match, while
    // the phases just before and after it go for the client.
    for (const GamePhase phase : {GamePhase::in_progress, GamePhase::reconnect})
        EXPECT_EQ(tracker_profile(phase).kinds[0], "game") << game_phase_label(phase);
    for (const char* phase : {"", "GameStart", "EndOfGame"})
        EXPECT_EQ(tracker_profile(game_phase_named(phase)).kinds[0], "client") << phase;
    EXPECT_TRUE(retarget_tracker(GamePhase::in_progress));
}

TEST_F(TrackerBridgeTest, NoticesTheEndOfTheGamesProcess) {
    GameProcessWatch watch(state);
    // The window has to be stored before the call, since the watch reads it from the state when it
    // is woken.
    const auto show = [&](const WindowInfo& window) {
        state.area<TrackedWindow>().lock()->latest = window;
        watch.window_changed();
    };
    // A real process, because the watch waits for the end of a real pid. That it is sleep doesn't
    // matter: the window's process name makes it the game.
    const auto start_game = [] { return ChildProcess::start({.path = "/bin/sleep", .arguments = {"100"}}).value(); };
    tasks.start("watch", [&](Scope& scope) { watch.run(scope); });

    const ChildProcess first = start_game(), second = start_game();
    show(game_window(first.process().pid()));
    EXPECT_TRUE(test::eventually([] { return last_kind() == "process_watch_started"; }));
    EXPECT_FALSE(game_process_exit_observed());
    ASSERT_TRUE(first.process().end());
    EXPECT_TRUE(test::eventually(game_process_exit_observed));
    EXPECT_TRUE(
        test::eventually([] { return last_kind() == "process_exit_observed"; }));  // written down a moment later
    EXPECT_THAT(recent_kinds(3),
                ElementsAre("window_state_observed", "process_watch_started", "process_exit_observed"));

    // The next game is looked at when 5 s have passed since the last attempt.
    show(game_window(second.process().pid(), "0x2"));
    EXPECT_TRUE(test::eventually([] { return last_kind() == "window_state_observed"; }));
    // The watch must already be asleep on the manual clock, or the 5 s would pass before it starts
    // to wait and it would never wake.
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    // The new window alone doesn't take back the exit that was seen; that happens when the second
    // process is looked at.
    EXPECT_TRUE(game_process_exit_observed());
    clock.advance(5s);
    EXPECT_TRUE(test::eventually([] { return !game_process_exit_observed(); }));
    // The task uses the local watch by reference, while the pool belongs to the fixture and
    // outlives it, so the task has to end here.
    tasks.stop_all();
}

TEST(GameWindowTimeline, ForgetsTheOldestButNotTheLastExit) {
    ManualClock clock(5);
    GameWindowTimeline timeline;
    timeline.record(Json::object({{"kind", "process_exit_observed"}, {"processId", 7}}), clock);
    // With the exit that makes 129 events for 128 places. The exit is the one evicted, yet it
    // stays under lastProcessExit with the time 5 taken from the clock.
    for (int i = 0; i < 128; ++i) timeline.record(Json::object({{"kind", "x"}}), clock);
    const Json found = timeline.to_json();
    EXPECT_EQ(found["recent"].size(), 128u);
    EXPECT_EQ(found["recent"][0]["kind"], Json("x"));
    EXPECT_EQ(found["evictedEvents"], Json(1));
    EXPECT_EQ(found["lastProcessExit"].to_text(),
              R"({"kind":"process_exit_observed","observedAtUnixMs":5,"processId":7})");
}

}
}
