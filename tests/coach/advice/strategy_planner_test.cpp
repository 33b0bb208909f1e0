/*
 * Pins down which strategic trigger is planned for a tick, and which one wins when the support
 * pilot has noticed events as well. Support builds one match state that the tests change in place,
 * and each call of key() plans afresh from it, so the order of the assignments in a test matters.
 * The second test skips planning and hands ready-made triggers to the chooser.
 */
#include "coach/advice/strategy_planner.hpp"
#include <gtest/gtest.h>
#include "coach/context/lane_assignment.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

const Json none;
const Json bound_task = parsed(R"({"schemaVersion": "quest_runtime_state_v1", "state": "available",
    "selectedTaskId": "early_resources", "activeTaskIds": ["early_resources"],
    "tasksById": {"early_resources": {"taskId": "early_resources", "resourceMode": "contest", "goalText": "Dragon"}}})");

// Plain public fields let a test move one input at a time; the role is given apart from the lane
// assignments.
struct Support {
    Json snapshot = Json::object(), client_context = Json::object();
    double game_time = 100;
    Json policy = Json::object(), plan = Json::object(), quest_state;
    std::optional<StatusLightEntry> status;

    explicit Support(int level) {
        snapshot =
            parsed(R"({"activePlayer": {"riotId": "Me#1"}, "allPlayers": [{"riotId": "Me#1", "team": "ORDER"}]})");
        snapshot.member("allPlayers").item(0).set("level", level);
    }
    std::string_view role = "SUPPORT";
    TickView tick() const {
        return {read_match_with_lanes(snapshot, client_context),
                client_context,
                match_role_named(role),
                game_time,
                50'000,
                "7"};
    }
    std::optional<StrategicTrigger> planned() const {
        return plan_strategic_trigger(tick(), {policy, plan, none, quest_state, status});
    }
    // An empty key means that nothing was planned.
    std::string key() const {
        const auto trigger = planned();
        return trigger ? trigger->key : "";
    }
};

TEST(StrategyPlanner, LevelsComeBeforeObjectivesAndObjectivesBeforeTheStatus) {
    Support support(6);
    support.plan = parsed(R"({"focus": "等大招"})");
    support.client_context = parsed(R"({"myLaneAssignments": {"SUPPORT": "Thresh", "MID": "Ahri"}})");
    support.role = "MID";
    // The champion in the key comes from the lane assigned to the role, in lower case: MID gives
    // Ahri, so "ahri".
    EXPECT_EQ(support.key(), "strategic:MID:own_level_6:ahri");
    EXPECT_EQ(support.planned()->strong6_gate["sources"][0], Json("coachPlan.focus"));
    support.role = "SUPPORT";
    EXPECT_EQ(support.key(), "") << "nobody asks about a support's own level 6";

    // The dragon of second 300 is 40 seconds away, and the bound task contests it, so it may be
    // planned.
    support.game_time = 260;
    support.quest_state = bound_task;
    EXPECT_EQ(support.key(), "strategic:SUPPORT:dragon:300");
    EXPECT_EQ(support.planned()->target, "小龙约 45 秒准备窗");
    EXPECT_EQ(support.planned()->level, 6u);

    support.status = StatusLightEntry{
        .shared_bubble = std::make_shared<const Json>(parsed(R"({"role": "SUPPORT", "majorPlanChange": true})")),
        .taken_at_ms = 49'000,
        .game_time = 259.6,
        .label = "A",
        .short_text = "B",
        .state_key = "objective_prepare"};
    // Without the task the dragon yields nothing, yet it still blocks the fresh status, so the
    // result is empty.
    support.quest_state = {};
    EXPECT_EQ(support.key(), "") << "a dragon that none of his tasks is about still goes before the status";
    support.game_time = 100;
    // The key ends with the time of the status, 259.6 rounded to 260, and not with the tick's 100.
    EXPECT_EQ(support.key(), "strategic:plan_deviation:SUPPORT:objective_prepare:260");
    EXPECT_EQ(support.planned()->target, "A / B");
    EXPECT_EQ(support.planned()->plan_deviation["deviationKind"], Json("status_rule_fallback"));
    // The status is now 49'999 ms older than the tick's 50'000, too old to act on; at 49'000 it
    // was one second old.
    support.status->taken_at_ms = 1;
    EXPECT_EQ(support.key(), "");

    EXPECT_EQ(Support(3).key(), "strategic:SUPPORT:lane_level_3");
}

TEST(StrategyPlanner, TheMostImportantMomentIsChosen) {
    const Support support(5);
    const StrategicTrigger objective{.trigger = "objective_strategy", .key = "objective"},
        level_3{.trigger = "level_3_strategy", .key = "level 3"}, level_6{.trigger = "level_6_strategy", .key = "no"};
    const SupportPilotEvent left_base{"base_departure_strategy", 1}, may_leave{"leave_lane_strategy", 2};
    const std::string departure = "strategic:SUPPORT:base_departure_strategy:100";
    struct Case {
        std::vector<SupportPilotEvent> noticed;
        std::optional<StrategicTrigger> planned;
        std::string key;
    };
    // Objective beats departure, departure beats level 3, and level 3 beats leaving the lane. A
    // level 6 trigger loses even to an empty list. The order of the noticed events has no say, as
    // the first two rows show.
    const Case cases[] = {
        {{left_base, may_leave}, objective, "objective"},
        {{may_leave, left_base}, level_3, departure},
        {{may_leave}, level_3, "level 3"},
        {{may_leave}, {}, "strategic:SUPPORT:leave_lane_strategy:100"},
        {{may_leave}, level_6, "strategic:SUPPORT:leave_lane_strategy:100"},
        {{}, level_6, ""},
        {{}, {}, ""},
    };
    for (const Case& c : cases) {
        const auto chosen = choose_strategic_trigger(support.tick(), c.noticed, c.planned);
        EXPECT_EQ(chosen ? chosen->key : "", c.key);
    }
    // Takes the row with the lone leave-lane event by its index, so new rows belong after it.
    EXPECT_EQ(choose_strategic_trigger(support.tick(), cases[3].noticed, {})->time_horizon_sec, 90u);
}

}
}
