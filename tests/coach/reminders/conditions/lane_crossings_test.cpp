/*
 * Feeds made-up minimap frames through the condition readings and checks which lanes count as
 * pushed over the river. A test sets the clock, shows a frame and then has the readings completed;
 * the memory in the fixture outlives the single frame, which is how a crossing can be said to have
 * lasted. The clock has to be set before the frame is shown, since the frame takes its time from
 * it. The tests cover how long a crossing must hold, how long a laner may vanish, whose icons
 * decide a lane and how progress is turned round for the other team.
 */
#include "coach/reminders/conditions/lane_crossings.hpp"
#include <gtest/gtest.h>
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/condition_readings.hpp"
#include "coach/reminders/conditions/jungle_conditions.hpp"
#include "coach/reminders/conditions/state_conditions.hpp"
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

// An icon that is recognised with high confidence; the JSON in "more" replaces or adds fields on
// top of these.
Json icon(std::string_view champion, std::string_view team, std::string_view lane, double progress,
          std::string_view more = "{}") {
    return changed(Json::object({{"champion", champion},
                                 {"team", team},
                                 {"lane_region", lane},
                                 {"progress", progress},
                                 {"confidence", 0.9}}),
                   more);
}

struct Crossings : testing::Test {
    WatchedMatch match;
    ConditionMemory memory;
    std::uint64_t begin_ms = WatchedMatch::moment;

    // Crossings are worked out for the kinds that rules ask about, so the memory is told that one
    // asks for this kind.
    Crossings() { memory.asked_kinds = {ConditionKind::lane_over_river}; }

    // What a frame shows, taken at this moment. Its icons stand in two places.
    void see(std::vector<Json> icons) {
        match.receipt = Json::object({{"availability", parsed(R"({"usable": true})")},
                                      {"observedAtMs", match.now_ms},
                                      {"sourceFrameId", "f"},
                                      {"map_position_evidence", Json::object({{"positions", icons}})},
                                      {"minimap_positions", icons}});
    }
    // Counts from the start of the test, not from the last call, and moves both clocks together:
    // 5000 ms gives a game time of 305.
    void go_to(std::uint64_t after_ms) {
        match.now_ms = begin_ms + after_ms;
        match.game_time = 300 + static_cast<double>(after_ms) / 1000;
    }
    // Starts from empty readings each time, so what carries over between frames comes from the
    // memory alone. The result lives in match.readings, which the next call replaces; read it
    // before then.
    const Json& crossings() {
        Json readings = Json::object();
        match.ask([&](const ConditionContext& context) { complete_condition_readings(memory, readings, context); });
        match.readings = std::move(readings);
        return std::as_const(match.readings)["laneCrossings"];
    }
    Truth is_over(std::string_view condition) {
        crossings();
        return match.ask([&](const ConditionContext& context) {
            return state_asked_for(parsed(condition), context, memory.life_history, RuleAim::any).truth;
        });
    }
};

TEST_F(Crossings, APushedLaneIsToldOnceItLasts) {
    const char* pushed = R"({"kind": "lane_over_river", "side": "enemy", "lane": "top", "holdSeconds": 5})";
    // One frame a second: the lane is over from 0 on, and the hold of 5 seconds is first met at
    // 5000.
    for (std::uint64_t after = 0; after <= 5000; after += 1000) {
        go_to(after);
        see({icon("Camille", "enemy", "top", 0.4)});
        EXPECT_EQ(is_over(pushed), truth_of(after == 5000)) << after;
    }
    // A laner who is back after 3000 ms keeps the time he had gathered; after 3001 the hold starts
    // again. The memory is put back after each round, so that both gaps begin from the same state.
    for (const std::uint64_t gap : {3000, 3001}) {
        const auto before = memory.lane_crossings;
        go_to(5000);
        see({icon("Camille", "enemy", "top", 0.4)});
        // No new frame is shown here, only the clock moves on. Beyond 1200 ms the answer must be
        // unknown; before that it is left open.
        for (std::uint64_t missing = 500; missing < gap; missing += 500) {
            go_to(5000 + missing);
            const Truth now = is_over(pushed);
            EXPECT_TRUE(missing <= 1200 || now == Truth::unknown) << "nothing is seen";
        }
        go_to(5000 + gap);
        see({icon("Camille", "enemy", "top", 0.4)});
        EXPECT_EQ(is_over(pushed), truth_of(gap == 3000));
        memory.lane_crossings = before;
    }
}

TEST_F(Crossings, ALaneIsDecidedByAllWhoPlayIt) {
    const auto over = [&](std::vector<Json> icons) {
        see(std::move(icons));
        return crossings()["enemy"]["bot"]["over"].to_text();
    };
    // Both enemies at 0.6 are on their own side. A "false" needs the two of them, while one at
    // 0.48 is enough for "true", even with the other out of sight.
    const Json carry = icon("Ashe", "enemy", "bot", 0.6), support = icon("Leona", "enemy", "bot", 0.6);
    EXPECT_EQ(over({carry}), "null") << "the other one may be over the river";
    EXPECT_EQ(over({carry, support}), "false");
    EXPECT_EQ(over({changed(support, R"({"progress": 0.48})")}), "true");
    EXPECT_EQ(over({changed(support, R"({"progress": 0.4, "confidence": 0.3})"), carry}), "null") << "hardly he";
    EXPECT_EQ(over({icon("Zed", "enemy", "bot", 0.3), carry}), "null") << "a guest";
}

TEST_F(Crossings, ProgressIsSeenFromThePlayersBase) {
    // Puts the player's five on CHAOS. Progress in the icons runs from the ORDER base, so it has
    // to be turned round for him: 0.3 becomes 0.7, 0.25 becomes 0.75 and 0.8 becomes 0.2.
    for (std::size_t each = 0; each < 10; ++each) match.player(each).set("team", each < 5 ? "CHAOS" : "ORDER");
    see({icon("Ahri", "ally", "mid", 0.3), icon("Zed", "enemy", "mid", 0.25), icon("Jinx", "ally", "bot", 0.8)});
    const Json& found = crossings();
    EXPECT_NEAR(found["laneProgress"]["mid"]["my"].as_f64().value(), 0.7, 1e-9);
    EXPECT_NEAR(found["laneProgress"]["mid"]["enemy"].as_f64().value(), 0.75, 1e-9);
    EXPECT_NEAR(found["bottomProgress"]["my"]["ADC"].as_f64().value(), 0.2, 1e-9);
    EXPECT_EQ(found["my"]["mid"]["over"], Json(true));
    EXPECT_EQ(found["my"]["mid"]["selfNearby"], Json(true)) << "it is his own lane";
}

}
}
