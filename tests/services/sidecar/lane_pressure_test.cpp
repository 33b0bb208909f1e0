/*
 * Checks how the minions of a frame become a pressure state for a lane, and how states gathered
 * over time become a trend. sidecar_lane_pressure judges a single frame;
 * record_lane_pressure_sample puts such results into a LanePressureWindow, which
 * lane_priority_summary then reads. The caller passes the time to each of them, so the age limits
 * are tested to the millisecond.
 */
#include "services/sidecar/lane_pressure.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::sidecar {
namespace {

constexpr std::uint64_t now = 1'000'000;

// Minions in one lane, as "a" for an ally, "e" for an enemy and "?" for any other
Json lane_of(std::string_view minions, const char* more = "{}") {
    Json frame = Json::object();
    // The padded and capitalised names test that regions and teams are trimmed and lowered.
    // "allies" is no known team, so it stands for a minion that can't be counted.
    for (char who : minions)
        frame.member("minions").push(changed(Json::object({{"lane_region", " Top "},
                                                           {"team", who == 'a'   ? " ALLY"
                                                                    : who == 'e' ? "enemy"
                                                                                 : "allies"}}),
                                             more));
    return sidecar_lane_pressure(frame, now - 40, now)["top"];
}

TEST(LanePressure, SaysWhoPushes) {
    struct Case {
        const char *minions, *more, *expected;  // state, who presses, confidence, where the wave stands
    };
    // The state follows from allies minus enemies: 3 or more is pressing, 1 or 2 an edge, and the
    // same below zero. Only pressing names a team. A reported confidence of 1 is cut to 0.95. A
    // progress of 0.35 still lies at the river, 0.349 on the blue side and 0.651 on the red.
    const Case cases[] = {
        {"aaa", "{}", R"(["ally_pressing", "ally", 0.0, "unknown"])"},
        {"aa?", "{}", R"(["ally_edge", null, 0.0, "unknown"])"},
        {"aaee", R"({"lane_meta": {"progress": 0.35}})", R"(["neutral", null, 0.66, "river_midline"])"},
        {"aaeee", R"({"confidence": 0.8, "laneMeta": {"progress": 0.651}})",
         R"(["enemy_edge", null, 0.8, "red_side"])"},
        {"eeee", R"({"confidence": 1, "lane_meta": {"progress": 0.349}})",
         R"(["enemy_pressing", "enemy", 0.95, "blue_side"])"},
    };
    for (const Case& c : cases) {
        const Json lane = lane_of(c.minions, c.more);
        EXPECT_EQ(Json::array({lane["pressure_state"], lane["pressing_team"], lane["confidence"],
                               lane["line_position"]["map_side"]}),
                  parsed(c.expected))
            << c.minions;
    }
    EXPECT_TRUE(lane_of("???").is_null());
    EXPECT_EQ(lane_of("a")["frame_age_ms"], Json(40));
    // A blank segment_tag is passed over for segment_code, and both minions count towards it.
    EXPECT_EQ(lane_of("aa", R"({"lane_meta": {"segment_tag": " ", "segment_code": "river"}})")["semantic_segments"],
              parsed(R"({"river": 2})"));
}

TEST(LanePressure, ReadsTheFirstNameOfALane) {
    const auto lanes_of = [](const char* frame) { return sidecar_lane_pressure(parsed(frame), {}, now); };
    // lane_region is present but no text. It still hides laneRegion, so the minion has no lane and
    // the result is null.
    EXPECT_TRUE(lanes_of(R"({"minions": [{"lane_region": 3, "laneRegion": "top", "team": "ally"}]})").is_null());
    EXPECT_EQ(lanes_of(R"({"minions": [{"laneRegion": "top", "team": "ally"}]})")["top"]["frame_age_ms"], Json());
    EXPECT_TRUE(lanes_of(R"({"degraded": true, "minions": [{"laneRegion": "top", "team": "ally"}]})").is_null());
}

// What half a minute says of a lane that was seen like this, once a second
Json summary_of(std::initializer_list<const char*> states, double confidence = 0.7) {
    LanePressureWindow window;
    std::uint64_t time = now;
    // With an empty key the sample is named after its time, so the samples a second apart aren't
    // taken for the same frame.
    for (const char* state : states)
        record_lane_pressure_sample(
            window, time += 1000, "",
            Json::object({{"mid", Json::object({{"pressure_state", state}, {"confidence", confidence}})}}));
    return lane_priority_summary(window, time)["lanes"]["mid"];
}

TEST(LanePriority, NeedsMoreThanAMoment) {
    const char *ally = "ally_edge", *press = " ally_pressing ", *enemy = "enemy_edge", *even = "neutral";
    EXPECT_EQ(summary_of({ally})["trend"], Json("unknown"));
    // An edge and pressing both count for a side: three of five samples give 0.6 and a priority.
    // With 5 against 4 of ten neither side has enough, and the lane is unstable. A confidence of
    // 0.44 is too low for a trend.
    EXPECT_EQ(summary_of({press, ally, even, even, ally})["trend"], Json("ally_priority"));
    EXPECT_EQ(summary_of({press, ally, even, even, ally}, 0.44)["trend"], Json("unknown"));
    EXPECT_EQ(summary_of({enemy, enemy, enemy, ally, ally})["trend"], Json("enemy_priority"));
    EXPECT_EQ(summary_of({ally, ally, ally, ally, ally, enemy, enemy, enemy, enemy, even})["trend"], Json("unstable"));
    EXPECT_EQ(summary_of({even, even})["trend"], Json("stable_neutral"));
    const Json lane = summary_of({press, ally, even, even, ally});
    EXPECT_EQ(lane["allyPriorityPct"], Json(0.6));
    EXPECT_EQ(lane["ally_pressing_pct"], Json(0.2));
    EXPECT_EQ(lane["currentState"], Json("ally_edge"));
}

TEST(LanePriority, ForgetsWhatIsOld) {
    LanePressureWindow window;
    // Without a pressure_state the flag supplies it, and the delta of 2.5 is rounded to a score of
    // 3. The middle lane has nothing to derive a state from and isn't stored.
    const Json top = parsed(R"({"top": {"is_ally_pressing": true, "minion_delta": 2.5}, "mid": {"confidence": 0}})");
    const auto record = [&](std::uint64_t after_ms, const char* key) {
        record_lane_pressure_sample(window, now + after_ms, key, top);
    };
    record(0, "1");
    record(100, " 1 ");
    EXPECT_EQ(window.entries.size(), 1u) << "the same frame";
    EXPECT_FALSE(window.entries[0].samples.contains("mid"));
    EXPECT_EQ(window.entries[0].samples.at("top").pressure_state, "ally_pressing");
    EXPECT_EQ(window.entries[0].samples.at("top").pressure_score, 3);
    // The summary looks back 30 s, including the sample that is exactly that old.
    EXPECT_FALSE(lane_priority_summary(window, now + 30'000).is_null());
    EXPECT_TRUE(lane_priority_summary(window, now + 30'001).is_null());
    // Entries are kept for 60 s, longer than the summary reads. The first one survives at exactly
    // 60,000 ms and goes at 60,001, so the size remains 2.
    record(60'000, "2");
    EXPECT_EQ(window.entries.size(), 2u);
    record(60'001, "");
    EXPECT_EQ(window.entries.size(), 2u);
    EXPECT_EQ(window.last_key, "lane-pressure:1060001");
}

}
}
