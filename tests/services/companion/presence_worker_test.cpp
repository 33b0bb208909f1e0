#include "services/companion/presence_worker.hpp"
#include <gmock/gmock.h>
#include "platform/system/child_process.hpp"
#include "services/companion/game_presence.hpp"
#include "support/patience.hpp"

namespace tarnivel::companion {
namespace {

// The worker with a record of its own, on a clock that a test moves. What is looked at is what the test says.
struct Worker {
    struct Machine {
        std::vector<CompanionGameProcessSnapshot> processes;
        std::vector<ProcessEntry> started;
        bool have_windows_changed = false;
        std::vector<std::string> steps;  // since they were taken
        PresenceGate gate;
        PresenceState presence{1};
        PresenceWorkerState published;
        std::function<void()> while_looking;
    };

    struct Signals : PresenceSignals {
        explicit Signals(Guarded<Machine>& of) : machine(of) {}
        std::vector<ProcessEntry> started(const GameCatalog&) override {
            return std::exchange(machine.lock()->started, {});
        }
        bool have_windows_changed() override { return std::exchange(machine.lock()->have_windows_changed, false); }
        Guarded<Machine>& machine;
    };

    ManualClock clock;
    Guarded<Machine> machine;
    PresenceWorker worker{steps(), tasks};
    TaskPool tasks{clock};

    PresenceSteps steps() {
        const auto note = [this](std::string_view reason) { machine.lock()->steps.emplace_back(reason); };
        const auto look = [this, note](std::string_view reason) {
            note(reason);
            if (const auto meanwhile = std::exchange(machine.lock()->while_looking, {})) meanwhile();
            const auto held = machine.lock();
            apply_process_watchdog_scan(held->presence, held->processes, reason, clock.unix_ms_u64());
            return held->presence;
        };
        return {.gate = [this] { return machine.lock()->gate; },
                .listen = [this] { return std::make_unique<Signals>(machine); },
                .refresh = look,
                .scan_processes = look,
                .refresh_window_catalog =
                    [note](std::string_view reason) {
                        note(reason);
                        return Result<>();
                    },
                .apply_layers = [note](std::string_view) { note("layers"); },
                .publish = [this](const PresenceWorkerState& state) { machine.lock()->published = state; }};
    }

    // Until the worker sleeps, with nothing left to do.
    std::vector<std::string> done_after(std::chrono::milliseconds time) {
        for (; time > 0ms; time -= 250ms) {
            EXPECT_TRUE(clock.wait_for_sleepers(1));
            clock.advance(250ms);
        }
        EXPECT_TRUE(clock.wait_for_sleepers(1));
        return std::exchange(machine.lock()->steps, {});
    }
};

using testing::ElementsAre;
constexpr auto tick = "native_presence_worker_presence_tick", watchdog = "native_presence_worker_process_watchdog_tick",
               window_catalog = "native_presence_worker_window_catalog_tick";

TEST(PresenceWorker, LooksFromTimeToTime) {
    Worker test;
    EXPECT_EQ(test.worker.start({.presence_interval_ms = 3000, .watchdog_interval_ms = 5000}, "page").state.last_reason,
              "page");
    EXPECT_THAT(test.done_after(0ms), ElementsAre(tick, window_catalog, "layers"));
    EXPECT_THAT(test.done_after(2750ms), ElementsAre());
    EXPECT_THAT(test.done_after(250ms), ElementsAre(tick, "layers"));
    EXPECT_THAT(test.done_after(2000ms), ElementsAre(watchdog, "layers"));
    test.machine.lock()->have_windows_changed = true;
    EXPECT_THAT(test.done_after(250ms), ElementsAre(tick, "layers"));

    test.machine.lock()->gate = {false, true, false, "desktop_session_not_interactive"};
    EXPECT_THAT(test.done_after(10000ms), testing::Not(testing::Contains(window_catalog)));
    const PresenceWorkerState state = test.machine.lock()->published;
    EXPECT_EQ(state.last_reason, "native_presence_worker_gated:desktop_session_not_interactive");
    EXPECT_EQ(state.progress.catalog_status, "gated:desktop_session_not_interactive");
    EXPECT_EQ(state.progress.presence_status, "refreshed");

    test.machine.lock()->gate.presence = false;
    EXPECT_THAT(test.done_after(10000ms), ElementsAre());
    EXPECT_GT(test.worker.state().progress.next_presence_at_ms, test.clock.unix_ms_u64());
}

TEST(PresenceWorker, LooksAgainInTimeWhenAGameIsMissing) {
    Worker test;
    test.machine.lock()->processes = {{own_process_id(), "League of Legends.exe"}};
    test.worker.start({.refresh_window_catalog = false}, "page");
    EXPECT_THAT(test.done_after(0ms), ElementsAre(tick, "layers"));
    EXPECT_EQ(test.worker.state().progress.monitored_processes, 1u);
    test.machine.lock()->processes.clear();
    EXPECT_THAT(test.done_after(2000ms), ElementsAre(tick, "layers"));
    EXPECT_EQ(test.worker.state().progress.presence_status, "refreshed:stop_recheck_scheduled");
    EXPECT_THAT(test.done_after(750ms), ElementsAre(tick, "layers"));
    EXPECT_EQ(test.machine.lock()->presence.events.back().kind, "stop_confirmed");
    EXPECT_EQ(test.worker.state().progress.catalog_status, "disabled");
}

TEST(PresenceWorker, SeesAGameStartAndEndAtOnce) {
    Worker test;
    test.worker.start({.refresh_window_catalog = false}, "page");
    test.done_after(0ms);
    auto child = ChildProcess::start({.path = "cat"});
    ASSERT_TRUE(child);
    const std::uint32_t pid = child->process().pid();
    test.machine.lock()->processes = {{pid, "League of Legends.exe"}};
    test.machine.lock()->started = {{.pid = pid, .name = "League of Legends.exe"}};
    EXPECT_THAT(test.done_after(250ms), ElementsAre("native_process_start_event", "layers"));
    EXPECT_EQ(test.worker.state().progress.start_status, fmt::format("start:League of Legends.exe:{}", pid));

    test.machine.lock()->processes.clear();
    child->close_input();
    ASSERT_TRUE(test::eventually([&] { return test.worker.state().progress.exit_events != 0; }));
    EXPECT_THAT(test.done_after(0ms), ElementsAre("native_process_exit_event", "layers"));
    EXPECT_EQ(test.worker.state().progress.exit_status, fmt::format("exit:League of Legends.exe:{}", pid));
}

TEST(PresenceWorker, AStopHoldsWhateverIsStillUnderWay) {
    Worker test;
    test.machine.lock()->while_looking = [&] { test.worker.stop("page"); };
    test.worker.start({}, "page");
    ASSERT_TRUE(test::eventually([&] { return test.tasks.running().empty(); }));
    const Json stopped = test.machine.lock()->published.to_json();
    EXPECT_EQ(stopped, test.worker.state().to_json());
    EXPECT_EQ(stopped["running"], Json(false));
    EXPECT_EQ(stopped["lastReason"], Json("page"));
    EXPECT_TRUE(stopped["nextPresenceAtMs"].is_null());
}

TEST(PresenceWorker, StartedAgainAtOnceItIsOneWorkerThatBeginsAnew) {
    Worker test;
    test.worker.start({}, "page");
    test.done_after(5000ms);
    test.machine.lock()->while_looking = [&] {
        test.worker.stop("page");
        EXPECT_FALSE(test.worker.start({.presence_interval_ms = 500}, "again").already_running);
    };
    test.done_after(1000ms);
    ASSERT_TRUE(test::eventually([&] { return test.tasks.running().size() <= 1; }));
    test.done_after(0ms);
    EXPECT_EQ(test.worker.state().progress.ticks, 1u);
    EXPECT_EQ(test.worker.state().progress.presence_refreshes, 1u);
    EXPECT_EQ(test.worker.state().settings.presence_interval_ms, 1000u);

    EXPECT_TRUE(
        test.worker.start({.presence_interval_ms = 90000, .refresh_window_catalog = false}, "x").already_running);
    test.done_after(1000ms);
    const Json patch = test.machine.lock()->published.transport_patch();
    EXPECT_EQ(patch["presenceNativeWorkerPresenceIntervalMs"], Json(60000));
    EXPECT_EQ(patch["presenceNativeWorkerStatus"], Json("running"));
    EXPECT_EQ(patch["presenceNativeWorkerReason"], Json("native_presence_worker_tick"));
    EXPECT_EQ(patch["presenceNativeWorkerLastWindowCatalogStatus"], Json("disabled"));
    EXPECT_EQ(patch.size(), 25u);
}

}
}
