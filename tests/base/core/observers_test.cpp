#include "base/core/observers.hpp"
#include <gmock/gmock.h>
#include "support/captured.hpp"

namespace tarnivel {

using testing::ElementsAre;

TEST(Observers, AreCalledInOrderAndMayAddOthers) {
    Observers<int> observers;
    std::vector<int> seen;
    observers.add([&](int value) {
        seen.push_back(value);
        if (value == 1) observers.add([&](int later) { seen.push_back(later * 100); });
    });
    observers.add([&](int value) { seen.push_back(value * 10); });
    observers.notify(1);
    observers.notify(2);
    EXPECT_THAT(seen, ElementsAre(1, 10, 2, 20, 200));
}

TEST(ShutdownSteps, RunOnceAndAllOfThem) {
    test::CapturedFailures failures;
    ShutdownSteps steps;
    Guarded<std::vector<std::string>> done;
    Signal first_runs, go_on;
    steps.add("settings", [&] {
        first_runs.raise();
        EXPECT_TRUE(go_on.wait(Scope()));
        done.lock()->push_back("settings");
    });
    steps.add("broken", [] { panic("can't"); });
    steps.add("exit again", [&] { steps.run(); });
    steps.add("windows", [&] { done.lock()->push_back("windows"); });

    TaskPool tasks;
    tasks.start("exit", [&](Scope&) { steps.run(); });
    ASSERT_TRUE(first_runs.wait(Scope()));
    Task second = tasks.start("restart", [&](Scope&) {
        steps.run();
        done.lock()->push_back("second caller goes on");
    });
    go_on.raise();
    second.join();
    EXPECT_THAT(done.copy(), ElementsAre("settings", "windows", "second caller goes on"));
    EXPECT_EQ(failures.all().size(), 1u);
}

}
