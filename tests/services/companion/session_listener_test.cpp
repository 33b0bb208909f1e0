/*
 * Runs the session listener against a scripted login service and reads what it leaves in the
 * store, first with no bus to reach, then from lock, sleep and disconnect to a requested stop.
 */
#include "services/companion/session_listener.hpp"
#include <gtest/gtest.h>
#include "support/login/scripted_login.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::companion {
namespace {

TEST(CompanionSessionListener, TellsTheCompanionOfTheMachineAndItsDesktop) {
    RuntimeStore store{system_clock()};
    const auto known = [&](const char* member) { return store.to_json()["powerSessionLifecycle"][member]; };
    // The listener works in a task of its own, so the store changes some time after each login
    // call; comparing at once would race with it.
    const auto comes_to = [&](const char* member, const char* value) {
        return test::eventually([&] { return known(member) == Json(value); });
    };
    // Without a bus the listener returns by itself and can be called directly; with one it runs
    // until stopped and needs the task.
    const test::Variable nowhere("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nonexistent");
    listen_to_session(Scope(), store);
    EXPECT_EQ(known("listenerStatus"), Json("failed"));

    test::ScriptedLogin login;
    TaskPool tasks;
    const Task task = tasks.start("session", [&](Scope& scope) { listen_to_session(scope, store); });
    ASSERT_TRUE(comes_to("desktopState", "interactive"));
    EXPECT_EQ(known("listenerStatus"), Json("installed"));
    EXPECT_EQ(known("sessionNotificationRegistered"), Json(true));
    login.set(true, true);
    ASSERT_TRUE(comes_to("desktopState", "locked"));
    EXPECT_EQ(known("lastSessionId"), Json(7));
    EXPECT_EQ(known("lastEventSource"), Json("win32_window_message"));
    login.sleep(true);
    ASSERT_TRUE(comes_to("powerState", "suspended"));
    login.sleep(false);
    ASSERT_TRUE(comes_to("powerState", "active"));
    login.set(false, false);
    ASSERT_TRUE(comes_to("desktopState", "disconnected"));
    task.request_stop();
    task.join();
    EXPECT_EQ(known("listenerStatus"), Json("stopped"));
}

}
}
