#include "services/companion/game_presence.hpp"
#include <gmock/gmock.h>
#include "platform/system/child_process.hpp"
#include "services/companion/process_exit_watcher.hpp"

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

TEST(ProcessExit, IsToldOnce) {
    ManualClock clock(5000);
    ProcessExitEvents events;
    auto child = ChildProcess::start({.path = "cat"});
    ASSERT_TRUE(child);
    const std::uint32_t pid = child->process().pid();
    { const ProcessExitWatcher stopped(pid, "Other.exe", events, clock); }
    const ProcessExitWatcher watcher(pid, "Game.exe", events, clock);
    ASSERT_TRUE(child->process().end());
    const auto event = events.pop(Scope().within(10s));
    ASSERT_TRUE(event);
    EXPECT_EQ(event->kind, "native_process_handle_signaled");
    EXPECT_EQ(event->process_name, "Game.exe");
    EXPECT_EQ(event->process_id, pid);
    EXPECT_EQ(event->observed_at_ms, 5000u);
    EXPECT_FALSE(event->failed);
    EXPECT_FALSE(events.take());

    ASSERT_TRUE(child->wait(Scope().within(10s)));
    const ProcessExitWatcher too_late(pid, "Game.exe", events, clock);
    const auto failure = events.take();
    ASSERT_TRUE(failure);
    EXPECT_EQ(failure->kind, "process_handle_unavailable");
    EXPECT_TRUE(failure->failed);
}

}
}
