/*
 * Replays one race: a review that ends in the middle of a ledger pass must not be asked for again.
 * Two clocks take part: lena.clock wakes the sleeping task, while the bridge reads a HoldingClock
 * that can stop the pass halfway. With the pass stopped, the test lets the review end, then lets
 * the pass go on and reads the outcome from the ledger's file.
 */
#include "services/telemetry/training/training_coverage.hpp"
#include <gtest/gtest.h>
#include <future>
#include "base/core/atomic_file.hpp"
#include "platform/system/runtime_env.hpp"
#include "support/net/scripted_http.hpp"
#include "support/patience.hpp"
#include "telemetry_player.hpp"

namespace tarnivel::telemetry {
namespace {

// Holds up who asks it for the time, once it is told to.
struct HoldingClock : ManualClock {
    std::int64_t unix_ms() const override {
        // The counter stays at 0 once it is spent, so later looks pass freely. Set to 2, the first
        // look takes it to 1 and passes, and the second takes it to 0 and waits.
        if (looks_before_hold > 0 && --looks_before_hold == 0) {
            is_holding = true;
            // A promise gives out its future only once, so a clock can hold only once.
            go_on.get_future().wait();
        }
        return ManualClock::unix_ms();
    }
    mutable std::atomic_int looks_before_hold = 0;
    mutable std::atomic_bool is_holding = false;
    mutable std::promise<void> go_on;
};

TEST(TrainingCoverage, AsksForEachReviewOnce) {
    TelemetryPlayer lena;
    HoldingClock ledger_clock;
    bridge::BridgeState bridge(ledger_clock);
    const auto player = settings::current_account_scope(lena.settings).value();
    const fs::path file = app_data_dir().value() / "training_match_coverage_v1.json";
    const Json ended =
        Json::object({{"key", Json::object({{"user", player.user}, {"account", player.account}, {"game_id", 7001}})},
                      {"receipt", std::string(32, 'a')},
                      {"created_at_ms", 1'749'999'000'000},
                      {"state", Json::object({{"stage", "context_pending"}, {"not_before_ms", 1'749'999'005'000}})}});
    replace_json(file, Json::object({{"version", 1}, {"entries", Json::array({ended})}})).value();

    std::atomic_int asked = 0;
    std::promise<void> review;
    const std::shared_future<void> is_reviewed = review.get_future().share();
    test::ScriptedHttp http;
    backend::Service service(http, lena.settings);
    TrainingCoverage coverage({lena.application, bridge, lena.settings, lena.tasks}, service,
                              [&](const Scope&, std::int64_t) -> Result<Json> {
                                  ++asked;
                                  is_reviewed.wait();
                                  return fail("no review");
                              });
    coverage.start();
    // The task has to be asleep before the time moves, or the advance may find nobody to wake.
    EXPECT_TRUE(lena.clock.wait_for_sleepers(1));
    lena.clock.advance(10s);
    EXPECT_TRUE(test::eventually([&] { return asked == 1; }));

    // The review ends after the ledger has looked for results, and before it looks for what is due.
    EXPECT_TRUE(lena.clock.wait_for_sleepers(1));
    ledger_clock.looks_before_hold = 2;
    lena.clock.advance(10s);
    EXPECT_TRUE(test::eventually([&] { return ledger_clock.is_holding.load(); }));
    review.set_value();
    // One task left means that the review is over and only the held pass remains.
    EXPECT_TRUE(test::eventually([&] { return lena.tasks.running().size() == 1; }));
    ledger_clock.go_on.set_value();

    EXPECT_TRUE(test::eventually(
        [&] { return read_json(file).value()["entries"][0]["state"]["context"] == Json("unavailable"); }));
    lena.tasks.stop_all();
    EXPECT_EQ(asked, 1);
}

}
}
