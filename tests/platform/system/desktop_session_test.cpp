#include "platform/system/desktop_session.hpp"
#include <gmock/gmock.h>
#include "support/login/scripted_login.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

TEST(DesktopSession, TellsWhetherTheUserCanSeeIt) {
    const test::Variable nowhere("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nonexistent");
    EXPECT_FALSE(desktop_session_status());

    test::ScriptedLogin login;
    EXPECT_EQ(desktop_session_status(), (DesktopSessionStatus{.active = true, .locked = false, .id = 7}));
    login.set(false, true);
    EXPECT_EQ(desktop_session_status(), (DesktopSessionStatus{.active = false, .locked = true, .id = 7}));
}

TEST(DesktopSession, TellsByItselfWhatChanges) {
    Guarded<std::vector<std::string>> heard;
    const auto note = [&](std::string what) { heard.lock()->push_back(std::move(what)); };
    const SessionObserver observer{
        .begun = [&](bool hears_session) { note(hears_session ? "begun" : "begun without a session"); },
        .slept = [&](bool asleep) { note(asleep ? "asleep" : "awake"); },
        .changed =
            [&](const DesktopSessionStatus& status) {
                note(fmt::format("{}{}", status.active ? "in front" : "behind", status.locked ? ", locked" : ""));
            }};
    const test::Variable nowhere("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nonexistent");
    EXPECT_EQ(follow_desktop_session(Scope(), observer).error().text(), "no_system_bus");

    std::optional<test::ScriptedLogin> login(std::in_place);
    EXPECT_EQ(follow_desktop_session(Scope().within(1ms), observer).error().text(), "timed_out");
    EXPECT_THAT(std::exchange(*heard.lock(), {}), testing::ElementsAre("begun", "in front"));

    TaskPool tasks;
    std::string ended;
    const auto follow = [&] {
        return tasks.start("session",
                           [&](Scope& scope) { ended = follow_desktop_session(scope, observer).error().text(); });
    };
    const auto comes = [&](std::size_t count) {
        return test::eventually([&] { return heard.lock()->size() == count; });
    };
    Task task = follow();
    ASSERT_TRUE(comes(2));
    login->set(true, true);
    ASSERT_TRUE(comes(3));
    login->set(true, true);  // nothing new
    login->sleep(true);
    ASSERT_TRUE(comes(4));
    EXPECT_THAT(heard.copy(), testing::ElementsAre("begun", "in front", "in front, locked", "asleep"));
    task.request_stop();
    task.join();
    EXPECT_EQ(ended, "cancelled");

    heard.lock()->clear();
    task = follow();
    ASSERT_TRUE(comes(2));
    login->sleep(true);
    ASSERT_TRUE(comes(3));
    login.reset();
    task.join();
    EXPECT_EQ(ended, "system_bus_lost");
    EXPECT_THAT(heard.copy(), testing::ElementsAre("begun", "in front, locked", "asleep", "awake"));
}

}
}
