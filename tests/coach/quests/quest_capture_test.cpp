/*
 * Tests how new inputs are picked out of a running match and how a trace explains what a quest
 * state earned and why other events earned nothing. The capture test keeps one QuestCaptureState
 * that remembers earlier calls, so the order of its calls counts. The trace tests build each trace
 * from the values in the call and compare its rows.
 */
#include "coach/quests/quest_capture.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/quests/quest_trace.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(QuestCapture, TakesOnlyWhatIsNew) {
    QuestCaptureState capture;
    Json snapshot = parsed(R"({"allPlayers": [{}], "gameData": {"gameTime": 10.5},
                               "events": {"Events": [{"EventID": 0, "EventName": "GameStart"}]}})");
    const auto first = take_new_inputs(capture, snapshot, parsed(R"({"frameId": 1233})"), 1000);
    ASSERT_TRUE(first);
    EXPECT_EQ(first->events.size(), 1);
    EXPECT_EQ(first->snapshot, snapshot);
    EXPECT_EQ(first->hp_frame["frameId"], Json(1233));
    // Neither the game time nor the frame has moved, and the padded text 1233 equals the number,
    // so 8 seconds of waiting don't make the inputs new.
    EXPECT_FALSE(take_new_inputs(capture, snapshot, parsed(R"({"frame_id": " 1233 "})"), 9000)) << "the same moment";

    snapshot.member("gameData").set("gameTime", 11.5);
    // The game time has moved on, but inputs were last taken at 1000, so the next are due at 1000
    // + 5000 = 6000.
    EXPECT_FALSE(take_new_inputs(capture, snapshot, {}, 5999));
    EXPECT_FALSE(take_new_inputs(capture, snapshot, {}, 6000)->snapshot.is_null());
    // The first call is due and starts the wait, so 4999 ms later the answer is no. This wait is
    // separate from the one for inputs, which were just taken at 6000.
    EXPECT_TRUE(is_trace_due(capture, 1000));
    EXPECT_FALSE(is_trace_due(capture, 5999));

    const auto reported = reported_failures(capture, "7");
    EXPECT_EQ(reported_failures(capture, "7"), reported);
    EXPECT_NE(reported_failures(capture, "8"), reported);
}

std::vector<std::string> ignored(const char* domain_events, const char* state, const char* snapshot = "{}") {
    // The plan allows the kill in the middle from 360 seconds on; the cases below try 300, which
    // is too early, and 360 itself, which isn't.
    const Json events = parsed(domain_events), plan = parsed(R"({"tasksById": {
        "mid_level6_kill": {"minGameTimeSec": 360}}})");
    const Json trace = build_quest_runtime_trace({parsed(snapshot), events.items(), plan, parsed(state)}, 1);
    std::vector<std::string> reasons;
    for (const Json& row : trace["ignoredEvents"].items()) reasons.emplace_back(text_of(row["reason"]));
    return reasons;
}

TEST(QuestTrace, SaysWhyAnEventEarnedNothing) {
    constexpr const char* kill = R"([{{"eventType": "champion_kill_participated", "lane": "mid", "gameTimeSec": {},
        "evidence": {{"domainDedupeKey": "k", "playerParticipated": {},
                      "identityResolution": {{"participantKey": "p", "resolved": true}}}}}}])";
    auto kill_at = [&](int time, bool participated = true) {
        return fmt::format(fmt::runtime(kill), time, participated);
    };
    struct Case {
        const char* name;
        std::string events;
        const char *state, *reason;
    };
    // counted already holds a progress event under the kill's own key k. The cases that use it
    // show that a failed precondition or an absent player is reported even then.
    constexpr const char *empty = "{}",
                         *counted = R"({"tasksById": {"t": {"progressEvents": [{"domainDedupeKey": "k"}]}}})";
    const Case cases[] = {
        {"no tasks at all", kill_at(400), R"({"unavailable": {"reason": "x"}})", "unavailable"},
        {"before its level", kill_at(300), counted, "precondition_not_met"},
        {"without the player", kill_at(400, false), counted, "player_not_participated"},
        {"nobody's task", kill_at(360), empty, "no_matching_task"},
        {"the enemy's dragon", R"([{"eventType": "objective_taken", "evidence": {"allyObjective": false,
                                    "identityResolution": {"participantKey": "p"}}}])",
         empty, "enemy_objective_taken"},
        {"nobody known", R"([{"eventType": "objective_taken"}])", empty, "identity_unresolved"},
        {"a chance", R"([{"eventType": "soft_opportunity"}])", empty, "soft_only"},
    };
    for (const Case& c : cases)
        EXPECT_THAT(ignored(c.events.c_str(), c.state), testing::ElementsAre(c.reason)) << c.name;
    // The same kill with its level reached and the player in it matches key k in the state, so
    // there is nothing to explain.
    EXPECT_THAT(ignored(kill_at(400).c_str(), counted), testing::IsEmpty());
    // Four raw events give three reasons: the dragon at 900.5 is outside the phase, the one at 840
    // is just inside and gets no row, x is an unknown name, and the last has no name.
    EXPECT_THAT(ignored("[]", empty, R"({"events": {"Events": [{"EventName": "DragonKill", "EventTime": 900.5},
                     {"EventName": "DragonKill", "EventTime": 840}, {"EventName": "x"}, {"EventTime": 1}]}})"),
                testing::ElementsAre("event_outside_phase", "unsupported_raw_event", "missing_required_fields"));
}

TEST(QuestTrace, FollowsATasksPointsUpToItsBestGrade) {
    // With 10 as the best threshold, 4 and 5 lead to 9, and 6 more stops at 10 instead of 15. The
    // -3 and the soft event leave it at 10. Five rows with a before and an after make ten numbers.
    const Json state = parsed(R"({"tasksById": {"t": {"gradeThresholds": {"s": 10}, "softEvents": [{}],
        "progressEvents": [{"points": 4}, {"points": 5}, {"scorePoints": 6}, {"scorePoints": -3}]}}})");
    const Json trace = build_quest_runtime_trace({{}, {}, {}, state}, 1);
    std::vector<std::int64_t> steps;
    for (const Json& row : trace["runtimeEvents"].items())
        for (const char* key : {"progressBefore", "progressAfter"}) steps.push_back(row[key].as_i64().value_or(-1));
    EXPECT_THAT(steps, testing::ElementsAre(0, 4, 4, 9, 9, 10, 10, 10, 10, 10));
}

TEST(QuestTrace, NamesThePlansTasksAndTheirMethods) {
    // The padded name is trimmed, and the method without an id still takes its place in the list
    // as an empty text.
    const Json plan = parsed(R"({"tasksById": {"farm": {"name": " Farm ", "task_type": "solo_economy",
        "completionMethods": [{"id": "top_plate"}, {"label": "x"}]}}})");
    const Json trace = build_quest_runtime_trace({{}, {}, plan, {}}, 1);
    EXPECT_EQ(trace["plan"]["tasks"], parsed(R"([{"taskId": "farm", "task_id": "farm", "name": "Farm",
        "taskType": "solo_economy", "task_type": "solo_economy", "compactLine": "", "compact_line": "",
        "completionMethodIds": ["top_plate", ""], "completion_method_ids": ["top_plate", ""]}])"));
}

}
}
