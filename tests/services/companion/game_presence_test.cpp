#include "services/companion/game_presence.hpp"
#include <gmock/gmock.h>
#include "platform/system/child_process.hpp"
#include "services/companion/process_exit_watcher.hpp"
#include "support/patience.hpp"

namespace tarnivel::companion {
namespace {

TEST(GamePresence, AProcessIsKnownByItsIdAndName) {
    const CompanionGameProcessSnapshot processes[] = {{7, "Game.EXE"}, {7, "game.exe"}, {0, "ghost"}, {8, "JEUÉ"}};
    EXPECT_THAT(collect_live_process_keys(processes),
                testing::ElementsAre(ProcessKey(7, "game.exe"), ProcessKey(8, "jeuÉ")));
}

TEST(GamePresence, TheGameIsWhatIsPlayed) {
    const CompanionGameProcessRule rules[] = {
        {"a", "gameplay"}, {"b", "Gameplay"}, {"c", "gameplay "}, {"d", "gameplay"}};
    EXPECT_THAT(collect_gameplay_process_names(rules), testing::ElementsAre("a", "d"));
}

using Seen = std::vector<std::pair<std::uint32_t, const char*>>;

// A look every so often, at nothing but processes
struct Presence {
    PresenceState state;
    std::uint64_t now_ms = 1'750'000'000'000;
    std::string reason = "tick";

    void look(const Seen& processes, std::optional<ForegroundWindow> window = {}, bool is_interactive = true) {
        PresenceObservation seen{.foreground = std::move(window),
                                 .desktop_session = {.is_interactive = is_interactive}};
        for (const auto& [id, name] : processes) seen.processes.push_back({id, name});
        apply_presence_observation(state, std::move(seen), reason, now_ms);
    }
    void look_after(std::uint64_t ms, const Seen& processes) {
        now_ms += ms;
        look(processes);
    }
    std::string events() const {
        std::string text;
        for (const GameProcessEvent& event : state.events)
            text += fmt::format("{}{} {} [{}]", text.empty() ? "" : ", ", event.kind, event.process_id, event.reason);
        return text;
    }
    std::uint32_t current() const { return state.current_process ? state.current_process->process_id : 0; }
};
constexpr const char *game = "League of Legends.exe", *client = "LeagueClientUx.exe";

TEST(GamePresence, AGameHasEndedWhenItIsMissedTwice) {
    Presence presence;
    presence.look({{7, game}, {0, game}, {9, "Other.exe"}});
    presence.look_after(2000, {});
    EXPECT_TRUE(presence.state.detected());
    EXPECT_EQ(presence.state.next_stop_recheck_at_ms(), presence.now_ms + 500);
    presence.look_after(499, {});
    EXPECT_TRUE(presence.state.detected());
    presence.reason = " later ";
    presence.look_after(1, {});
    EXPECT_FALSE(presence.state.detected());
    EXPECT_EQ(presence.events(), "start 7 [tick], stop_pending 7 [tick], stop_confirmed 7 [later]");
    const Json record = presence.state.to_json()["processCatalog"][0];
    EXPECT_EQ(record["endedAtMs"], Json(presence.now_ms));
    EXPECT_TRUE(record["stopRecheckDueAtMs"].is_null());

    presence.look({{7, "LEAGUE OF LEGENDS.exe"}});
    EXPECT_EQ(presence.state.processes.size(), 1u);
    EXPECT_EQ(presence.state.processes[0].first_seen_at_ms, presence.now_ms);
}

TEST(GamePresence, AGameThatWasOverlookedGoesOn) {
    Presence presence;
    presence.look({{7, game}});
    const std::uint64_t began = presence.now_ms;
    presence.look_after(2000, {});
    presence.look_after(300, {{7, game}});
    EXPECT_EQ(presence.events(),
              "start 7 [tick], stop_pending 7 [tick], stop_cancelled 7 [process_visible_on_debounce_recheck]");
    EXPECT_EQ(presence.state.processes[0].first_seen_at_ms, began);
    EXPECT_FALSE(presence.state.next_stop_recheck_at_ms());
}

TEST(GamePresence, AGameThatWasStartedAgainHasNotEnded) {
    Presence presence;
    presence.look({{7, game}});
    presence.look_after(2000, {{8, game}});
    presence.look_after(600, {{8, game}});
    EXPECT_EQ(presence.events(),
              "start 7 [tick], start 8 [tick], stop_pending 7 [tick], "
              "stop_ignored_same_name 7 [same_name_instance_still_running]");
    EXPECT_EQ(presence.current(), 8u);
}

TEST(GamePresence, AClockThatIsSetBackKeepsNoGameRunning) {
    Presence presence;
    presence.look({{7, game}});
    presence.look_after(2000, {});
    presence.now_ms -= 3'600'000;
    presence.look({});
    EXPECT_FALSE(presence.state.detected());
}

TEST(GamePresence, TheCurrentProcessIsTheOneInFront) {
    Presence presence;
    presence.look({{3, client}, {9, game}, {12, client}});
    EXPECT_EQ(presence.current(), 9u);
    EXPECT_THAT(presence.state.detected_game_keys, testing::SizeIs(3));
    presence.look({{3, client}, {9, game}, {12, client}}, ForegroundWindow{.process_id = 12});
    EXPECT_EQ(presence.current(), 12u);
    presence.look({{9, game}, {12, client}}, ForegroundWindow{.process_id = 3});
    EXPECT_EQ(presence.current(), 9u) << "one that may have ended doesn't come before those that run";
}

TEST(GamePresence, RemembersOnlySoMuch) {
    Presence presence;
    Seen many;
    for (std::uint32_t id = 1; id <= 33; ++id) many.emplace_back(id, id == 33 ? game : client);
    presence.look(many);
    EXPECT_EQ(presence.state.events.size(), 24u);
    EXPECT_EQ(presence.state.events.back().process_id, 33u);
    EXPECT_EQ(presence.state.processes.size(), 32u);
    EXPECT_EQ(presence.state.processes.front().process.process_id, 33u);
    EXPECT_EQ(presence.state.processes.back().process.process_id, 31u);

    apply_game_catalog(presence.state, default_game_catalog(9), "new", 9);
    EXPECT_FALSE(presence.state.detected());
    EXPECT_TRUE(presence.state.processes.empty() && presence.state.events.empty());
    EXPECT_EQ(presence.state.event_poll_count, 1u);
}

TEST(GamePresence, AWindowFillsItsMonitor) {
    const Bounds monitor{0, 0, 1920, 1080};
    struct Case {
        Bounds window;
        bool fills;
    };
    const Case cases[] = {{{0, 0, 1920, 1080}, true},     {{-8, -8, 1936, 1096}, true},
                          {{-9, 0, 1929, 1080}, false},   {{0, 0, 1920, 1071}, false},
                          {{0, 0, 1919, 1072}, true},     {{1920, 0, 1920, 1080}, false},
                          {{0, 0, 2147483647, 1}, false}, {{}, false}};
    for (const auto& [window, fills] : cases) {
        const FullscreenMode expected = fills ? FullscreenMode::borderless_fullscreen : FullscreenMode::windowed;
        EXPECT_EQ(classify_fullscreen_mode(ForegroundWindow{.bounds = window, .monitor = monitor}), expected)
            << window.x << ' ' << window.y << ' ' << window.width;
    }
    EXPECT_EQ(classify_fullscreen_mode(ForegroundWindow{.bounds = monitor, .monitor = monitor, .is_desktop = true}),
              FullscreenMode::windowed);
    EXPECT_EQ(classify_fullscreen_mode({}), FullscreenMode::windowed);
}

TEST(GamePresence, TheCompanionInFrontHidesNoGame) {
    const Bounds monitor{0, 0, 1920, 1080};
    const ForegroundWindow game_window{.process_id = 9, .bounds = monitor, .monitor = monitor};
    const ForegroundWindow own{.process_id = own_process_id(), .bounds = {9, 9, 64, 64}, .monitor = monitor};
    Presence presence;
    presence.look({}, game_window);
    presence.look({}, own);
    EXPECT_EQ(presence.state.fullscreen_mode, FullscreenMode::borderless_fullscreen);
    EXPECT_EQ(presence.state.foreground->process_id, own_process_id());
    presence.look({}, {});
    EXPECT_EQ(presence.state.fullscreen_mode, FullscreenMode::windowed);
    EXPECT_TRUE(presence.state.last_external_foreground);
    presence.look({}, own, false);
    EXPECT_FALSE(presence.state.last_external_foreground) << "somebody else may come back to a locked desktop";
}

TEST(ProcessExit, IsToldOnce) {
    ManualClock clock(5000);
    ProcessExitEvents events;
    auto child = ChildProcess::start({.path = "cat"});
    ASSERT_TRUE(child);
    const std::uint32_t pid = child->process().pid();
    { const ProcessExitWatcher stopped(pid, "Other.exe", events, clock); }
    const ProcessExitWatcher watcher(pid, "Game.exe", events, clock);
    ASSERT_TRUE(child->process().end());
    const auto event = events.pop(Scope().within(test::patience));
    ASSERT_TRUE(event);
    EXPECT_EQ(event->kind, "native_process_handle_signaled");
    EXPECT_EQ(event->process_name, "Game.exe");
    EXPECT_EQ(event->process_id, pid);
    EXPECT_EQ(event->observed_at_ms, 5000u);
    EXPECT_FALSE(event->failed);
    EXPECT_FALSE(events.take());

    ASSERT_TRUE(child->wait(Scope().within(test::patience)));
    const ProcessExitWatcher too_late(pid, "Game.exe", events, clock);
    const auto failure = events.take();
    ASSERT_TRUE(failure);
    EXPECT_EQ(failure->kind, "process_handle_unavailable");
    EXPECT_TRUE(failure->failed);
}

}
}
