/*
 * Plays quick and slow starts against the launcher window. The launcher's delays run on a manual
 * clock that the tests advance, while the tests' own waiting runs in a second task pool in real
 * time. A test's result is passed to finish, in two tests by the callback for the shown main
 * window, and comes back from run.
 */
#include "app/startup_launcher.hpp"
#include "support/pages/page_test.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::app {
namespace {

using Kind = commands::LauncherState::Kind;

struct StartupLauncherTest : test::PageTest {
    StartupLauncherTest() {
        pages["launcher.html"] = page("");
        pages["index.html"] = page("");
    }
    // Tasks of this pool use the launcher and startup, which are destroyed before the pool itself.
    // So they are stopped while all members still exist.
    ~StartupLauncherTest() override { tasks.stop_all(); }

    bool has_launcher() const { return application->window("launcher").has_value(); }
    // The signal is raised before the hand-over starts. The hand-over runs as a task, so the
    // caller isn't held up by it.
    void show_main_window() {
        startup.main_ready.raise();
        tasks.start("hand-over", [this](const Scope& scope) { EXPECT_TRUE(launcher.hand_over_to_main_window(scope)); });
    }
    // Sleeps in real time, then posts the function to the application, because windows are to be
    // looked at there and not from the pool.
    void after(Duration real_time, std::function<void()> then) {
        later.start("later", [this, real_time, then = std::move(then)](const Scope& scope) {
            if (scope.sleep(real_time)) application->post(then);
        });
    }

    test::TemporaryFolder folder;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    ManualClock clock;
    TaskPool tasks{clock}, later;
    commands::ProgramExit exit{*application, tasks};
    commands::Startup startup;
    // The 100 ms after the main window is shown leave the launcher time to close; then the test
    // ends with whether it is still there.
    StartupLauncher launcher{{.application = *application,
                              .settings = settings,
                              .tasks = tasks,
                              .exit = exit,
                              .startup = startup,
                              .create_main_webview = [this] { return application->create_window({.label = "main"}); },
                              .main_window_shown = [this] { after(100ms, [this] { finish(has_launcher()); }); }}};
};

TEST_F(StartupLauncherTest, IsNeverMadeForAQuickStart) {
    EXPECT_EQ(run([&] {
                  launcher.expect_long_start();
                  // The launcher must be asleep before the clock moves. Otherwise its delay would
                  // begin after the advance and the 599 ms wouldn't count.
                  ASSERT_TRUE(clock.wait_for_sleepers(1));
                  // One millisecond short of the 600 after which the next test expects a launcher.
                  clock.advance(599ms);
                  EXPECT_FALSE(has_launcher());
                  show_main_window();
              }),
              Json(false));
    EXPECT_TRUE(startup.main_shown);
}

// The launcher comes in two steps: at 600 ms its window is made and loads hidden, and 200 ms later
// it is shown. After the hand-over it must be gone.
TEST_F(StartupLauncherTest, StandsInUntilTheMainWindowIsThere) {
    const auto is_shown = [&] { return has_launcher() && application->window("launcher")->is_visible() == true; };
    run([&] {
        launcher.expect_long_start();
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(600ms);
        // Waits in the pool, so that the application stays free to load the page meanwhile.
        later.start("slow start", [&](const Scope& scope) {
            while (!startup.page_loaded) static_cast<void>(scope.sleep(5ms));
            EXPECT_FALSE(is_shown());
            clock.advance(200ms);
            while (!is_shown()) static_cast<void>(scope.sleep(5ms));
            show_main_window();
        });
    });
    EXPECT_FALSE(has_launcher());
}

// The clock is never advanced here, so the window can't owe its appearance to the delays, only to
// the state that was set.
TEST_F(StartupLauncherTest, ComesAtOnceWhenThereIsSomethingToSay) {
    EXPECT_EQ(run([&] {
                  launcher.expect_long_start();
                  later.start("update", [&](const Scope& scope) {
                      launcher.set_launcher_state({.kind = Kind::full, .version = "2.0.0"});
                      while (!startup.page_loaded) static_cast<void>(scope.sleep(5ms));
                      application->post([&] { finish(application->window("launcher")->is_visible() == true); });
                  });
              }),
              Json(true));
}

}
}
