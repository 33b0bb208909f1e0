/*
 * Checks that ClientRounds makes no rounds while the League client is away and takes them up again
 * when it comes back. The clock is scripted, so hours pass at once.
 */
#include "services/draft/client_rounds.hpp"
#include <gtest/gtest.h>
#include "services/bridge/gameflow.hpp"
#include "support/client_link/running_link.hpp"

namespace tarnivel::draft {
namespace {

TEST(ClientRounds, RestUntilAClientComes) {
    lcu::ScriptedLink around;
    ClientRounds rounds(around.link, 1s);
    std::atomic<int> made = 0;
    const auto let_time_pass = [&] {
        for (int hour = 0; hour < 5; ++hour) {
            // Time moves only when somebody sleeps on the clock; otherwise it could pass before
            // the sleep begins and wake nobody.
            ASSERT_TRUE(around.clock.wait_for_sleepers(1));
            around.clock.advance(1h);
        }
    };
    bridge::set_lcu_transport_available(around.bridge, around.connection, false);
    around.tasks.start("rounds", [&](const Scope& scope) {
        while (rounds.wait(scope)) ++made;
    });
    ASSERT_TRUE(around.wait_until([&] { return made == 1; })) << "the last one sees that the client has gone";
    let_time_pass();
    EXPECT_EQ(made, 1);

    bridge::set_lcu_transport_available(around.bridge, around.connection, true);
    // Wakes the waiting round.
    around.link.observers.reachable.notify();
    EXPECT_TRUE(around.wait_until([&] { return made >= 4; }));
    around.tasks.stop_all();
}

}
}
