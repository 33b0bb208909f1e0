/*
 * Follows a change of plan from evidence to advice. Gold, lanes and swings are reduced to one
 * power state; that state is compared with what the plan expected, and a contradiction is a
 * deviation. A status bubble can also ask for a new plan by itself, and knowledge slots are
 * collected from the plan and the profile, then cut to size. The functions take parsed JSON and
 * explicit times, and the turning-point candidate is the one piece of state that lives across
 * calls.
 */
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "coach/advice/expected_power.hpp"
#include "coach/advice/plan_deviation.hpp"
#include "coach/advice/plan_knowledge.hpp"
#include "coach/advice/role_policies.hpp"
#include "coach/advice/runtime_power.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(RolePolicies, BelongToARoleAndAPhase) {
    // Phase names are trimmed and compared without case, but must match whole: "opening2" is not
    // the opening and falls to the mid and late policy.
    EXPECT_EQ(turning_point_role_policy(MatchRole::support, " Opening ")["scope"].as_text(),
              "support_opening_turning_point");
    EXPECT_EQ(turning_point_role_policy(MatchRole::mid, "opening2")["scope"].as_text(), "mid_mid_late_turning_point");
    EXPECT_EQ(turning_point_role_policy(MatchRole::mid, "late")["focus"].size(), 4u);
    EXPECT_EQ(turning_point_role_policy(MatchRole::unknown, "opening"),
              parsed(R"({"scope": "unknown_role_turning_point", "focus": ["current_role_required"],
        "ahead_gate": "resolve current role before writing a turning-point plan",
        "behind_repair": "if role is unknown, keep advice conservative and avoid lane-specific claims"})"));

    struct Case {
        const char *role, *objective;
        bool is_relevant;
    };
    // The text after the colon is the time in seconds and must follow it directly, so "dragon:
    // 900" has no usable time. For top a dragon matters from 900 on. A jungler finds any trigger
    // relevant, even one without a time, and an unknown role finds none here.
    const Case cases[] = {{"TOP", "dragon:899.9", false}, {"TOP", "dragon:900", true},  {"TOP", "dragon", false},
                          {"TOP", "dragon: 900", false},  {"TOP", "herald:840", true},  {"TOP", "Baron:1200", false},
                          {"MID", "baron:1200", false},   {"jungle", "whatever", true}, {"", "baron:1200", false}};
    for (const Case& c : cases)
        EXPECT_EQ(objective_trigger_relevant(match_role_named(c.role), c.objective), c.is_relevant) << c.objective;
    EXPECT_TRUE(is_lane_role(MatchRole::support));
    EXPECT_FALSE(is_lane_role(MatchRole::jungle));
    EXPECT_FALSE(is_lane_role(MatchRole::unknown));
}

TEST(RuntimePower, TheClearestSignDecides) {
    struct Case {
        const char *role, *phase;
        double gold;
        const char *lanes, *swing, *state, *source, *evidence;
    };
    // A confidence of 0.65 is just enough; 0.64 in a row below makes even 9 against 1 worthless.
    const char* behind = R"({"mid": {"ally": 2.0, "enemy": 5, "confidence": 0.65}})";
    const char* swing = R"({"toState": "ahead", "direction": "deficit_to_lead"})";
    constexpr const char *by_lane = "lane_pressure_runtime_state", *by_gold = "live_client_coarse_economy",
                         *by_none = "no_clear_economy_or_lane_power_swing";
    // Signs are ranked. An economy swing beats the rest, the lane beats gold in the opening, and
    // gold beats the lane later. Gold of 4999 either way says nothing, so at -4999 the lane
    // decides. The evidence still lists signs that lost, as row one does with gold. A jungler has
    // no lane, so mid pressure is not his, and a support reads bot. There a minion lead of 4
    // outweighs 2 against 5, which alone would mean behind.
    const Case cases[] = {
        {"MID", "Opening", 6000, behind, "null", "behind", by_lane,
         R"(["coarse_live_gold_phase_is_ahead", "lane_priority_runtime_state_is_behind"])"},
        {"MID", "mid", 6000, behind, "null", "ahead", by_gold,
         R"(["coarse_live_gold_phase_is_ahead", "lane_priority_runtime_state_is_behind"])"},
        {"MID", "mid", -4999, behind, "null", "behind", by_lane, R"(["lane_priority_runtime_state_is_behind"])"},
        {"MID", "opening", 0, behind, swing, "ahead", "live_client_rolling_economy_swing",
         R"(["lane_priority_runtime_state_is_behind", "large_economy_swing_from_deficit_to_lead"])"},
        {"JUNGLE", "mid", 4999, behind, "null", "balanced", by_none, "[]"},
        {"MID", "mid", 0, R"({"mid": {"ally": 9, "enemy": 1, "confidence": 0.64}})", "null", "balanced", by_none, "[]"},
        {"MID", "mid", 0, R"({"mid": {"minion_delta": 2.9, "confidence": 1}})", "null", "balanced", by_none, "[]"},
        {"SUPPORT", "mid", 0, R"({"bot": {"minion_delta": 4, "ally": 2, "enemy": 5, "confidence": 1}})", "null",
         "ahead", by_lane, R"(["lane_priority_runtime_state_is_ahead"])"},
    };
    for (const Case& c : cases) {
        const Json lanes = parsed(c.lanes), economy_swing = parsed(c.swing);
        const Json power = build_runtime_power_state({.role = match_role_named(c.role),
                                                      .phase = c.phase,
                                                      .power_lead = c.gold,
                                                      .lane_pressure = lanes,
                                                      .health = 0.456,
                                                      .economy_swing = economy_swing});
        EXPECT_EQ(power["state"].as_text(), c.state) << c.evidence;
        EXPECT_EQ(power["source"].as_text(), c.source);
        EXPECT_EQ(power["evidence"], parsed(c.evidence));
        // Health is reported rounded to two decimals and takes no part in the state.
        EXPECT_EQ(power["healthPctSecondary"], Json(0.46));
    }
}

TEST(RuntimePower, ATurnHasToHold) {
    TurningPointCandidate candidate;
    EXPECT_FALSE(turning_point_candidate_stable(candidate, "a", 1000));
    // A blank key is refused but does not interrupt the candidate: "a" still counts from 1000 and
    // holds after 20'000 ms, at 21'000.
    EXPECT_FALSE(turning_point_candidate_stable(candidate, " ", 2000));
    EXPECT_FALSE(turning_point_candidate_stable(candidate, "a", 20'999));
    EXPECT_TRUE(turning_point_candidate_stable(candidate, "a", 21'000));
    EXPECT_TRUE(turning_point_candidate_stable(candidate, "a", 22'000));
    EXPECT_FALSE(turning_point_candidate_stable(candidate, "b", 23'000));
    // "b" has displaced "a", so "a" is new again despite its earlier success.
    EXPECT_FALSE(turning_point_candidate_stable(candidate, "a", 50'000));
}

// What the plan expects, by what comes of it
std::string deviation(const char* policy, const char* plan, const char* state, const char* swing = "null",
                      double time = 900) {
    // The state is set by hand instead of being computed, so that a row can pair any plan with any
    // state. The role is mid and the session profile is null in each call.
    const Json power = Json::object({{"state", state}, {"economySwing", parsed(swing)}});
    const Json live_policy = parsed(policy), coach_plan = parsed(plan), none;
    const Json found = detect_expectation_deviation({.role = MatchRole::mid,
                                                     .game_time = time,
                                                     .power = power,
                                                     .live_policy_context = live_policy,
                                                     .coach_plan = coach_plan,
                                                     .coach_session_profile = none});
    // Null stands for no deviation. Otherwise the direction and the source of the expectation are
    // joined, so one string checks both.
    if (found.is_null()) return "none";
    return fmt::format("{} {}", text_of(found["deviationDirection"]), text_of(found["expected"]["source"]));
}

TEST(ExpectedPower, IsReadFromThePlan) {
    struct Case {
        const char *policy, *plan, *state, *found;
    };
    // A deviation needs a plan and a state that contradict each other, so a strong plan deviates
    // when behind, not when ahead or balanced. Strength said of the enemy counts as weakness for
    // the player. Sources are tried in turn: an undecided policy text gives way to the plan's
    // focus. In the last row the plan's own context, with delta -1, would read as weak and agree
    // with being behind, giving "none"; the focus is used instead.
    const Case cases[] = {
        {"{}", R"({"focus": "Snowball"})", "behind", "strong_plan_now_behind coachPlan.focus"},
        {"{}", R"({"focus": "Snowball"})", "ahead", "none"},
        {"{}", R"({"focus": "Snowball"})", "balanced", "none"},
        {"{}", R"({"focus": "前期敌方强势"})", "ahead", "weak_plan_now_ahead coachPlan.focus"},
        {"{}", R"({"focus": "敌方强势，但我方上路强势，压制"})", "behind", "strong_plan_now_behind coachPlan.focus"},
        {"{}", R"({"focus": {"allowsContest": false, "x": "scaling"}})", "ahead",
         "weak_plan_now_ahead coachPlan.focus"},
        {"{}", R"({"focus": {"allowsContest": false}})", "behind", "none"},
        {"{}", R"({"focus": {"allowsContest": true}})", "behind", "strong_plan_now_behind coachPlan.focus"},
        // As many words for the one as for the other say nothing.
        {R"({"tacticalIdentity": "前期劣势，强势"})", R"({"focus": "snowball"})", "behind",
         "strong_plan_now_behind coachPlan.focus"},
        {"{}", R"({"openings": [{"use_as": "MID_opening_plan_v2", "text": "发育"}]})", "ahead",
         "weak_plan_now_ahead roleOpeningPlan"},
        {R"({"teamPowerContext": {"semantics": "game_time_strength_v1",
                                  "windows": [{"slot": "0+", "state": "enemy_strong"}]}})",
         "{}", "ahead", "weak_plan_now_ahead livePolicyContext.teamPowerContext"},
        {R"({"teamPowerContext": {"semantics": "game_time_strength_v1",
                                  "windows": [{"slot": "0+", "state": "ally_slight", "delta": 0.8}]}})",
         "{}", "behind", "strong_plan_now_behind livePolicyContext.teamPowerContext"},
        {R"({"teamPowerContext": {"semantics": "game_time_strength_v1", "delta": -0.75}})", "{}", "ahead",
         "weak_plan_now_ahead livePolicyContext.teamPowerContext"},
        // The first context counts, even when it is worth nothing.
        {R"({"teamPowerContext": {"semantics": "other"}})",
         R"({"focus": "snowball", "teamPowerContext": {"semantics": "game_time_strength_v1", "delta": -1}})", "behind",
         "strong_plan_now_behind coachPlan.focus"},
    };
    for (const Case& c : cases) EXPECT_EQ(deviation(c.policy, c.plan, c.state), c.found) << c.policy << c.plan;

    // At 239.9 seconds it is too early to judge; the same plan and state deviate at the default
    // 900.
    EXPECT_EQ(deviation("{}", R"({"focus": "snowball"})", "behind", "null", 239.9), "none");
    // A weak plan agrees with being behind, so the swing alone makes this a deviation. It still
    // needs an expectation to depart from, which the empty plan below does not give.
    EXPECT_EQ(deviation("{}", R"({"focus": "敌方强势"})", "behind", R"({"direction": "lead_to_deficit"})"),
              "economy_swing_to_behind coachPlan.focus");
    EXPECT_EQ(deviation("{}", "{}", "behind", R"({"direction": "lead_to_deficit"})"), "none");
}

// `value()` throws if no entry can be built, so a bad bubble fails the test at once. The entry
// carries time 1000, which puts the limit asked about below at 13'000, 12 seconds later.
StatusLightEntry status(const char* bubble) { return build_status_light_entry(parsed(bubble), 1000, 0).value(); }

TEST(PlanDeviation, AStatusAsksForAnotherPlan) {
    struct Case {
        const char* bubble;
        bool is_allowed, is_major;
    };
    // The two answers are independent. An explicit flag permits a new plan, but it is major for a
    // key such as support_x and not for x, and the text "yes" counts as true. A label of plan
    // deviation permits one even against a false flag. An objective found not viable needs more:
    // the label must speak of a trade (换), and the finding may stand in the key or in the
    // evidence.
    const Case cases[] = {
        {R"({"stateKey": "x"})", false, false},
        {R"({"stateKey": "x", "majorPlanChange": true})", true, false},
        {R"({"stateKey": "support_x", "majorPlanChange": "yes"})", true, true},
        {R"({"stateKey": "support_x", "majorPlanChange": false, "longLived": true})", false, false},
        {R"({"stateKey": "x", "majorPlanChange": false, "label": "Plan_Deviation"})", true, false},
        {R"({"stateKey": "Lane_Stable", "headline": "长期"})", false, true},
        {R"({"stateKey": "objective_Verified_Not_Viable", "label": "小龙换经济"})", true, false},
        {R"({"stateKey": "objective_Verified_Not_Viable", "label": "小龙"})", false, false},
        {R"({"stateKey": "a", "label": "小龙换节奏", "evidence": {"verificationOutcome": "verified_not_viable"}})",
         true, false},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(strategic_replan_allowed(status(c.bubble), 13'000), c.is_allowed) << c.bubble;
        EXPECT_EQ(major_plan_change_allowed(status(c.bubble)), c.is_major) << c.bubble;
        // One millisecond past the limit no bubble permits a new plan, whatever it says.
        EXPECT_FALSE(strategic_replan_allowed(status(c.bubble), 13'001)) << c.bubble;
    }
    const Json forced = build_rule_forced_plan_deviation(MatchRole::support, status(R"({"stateKey": "x"})"));
    EXPECT_EQ(forced["role"].as_text(), "SUPPORT");
    EXPECT_EQ(forced["target"].as_text(), "转折后辅助重规划");
    EXPECT_EQ(forced["actual"]["statusBubble"]["stateKey"].as_text(), "x");
    // Without a known role the title follows the direction, and a direction with no title of its
    // own gets the general one.
    EXPECT_EQ(plan_change_target_title(MatchRole::unknown, "economy_swing_to_ahead"), "经济反转后的优势兑现");
    EXPECT_EQ(plan_change_target_title(MatchRole::unknown, "weak_plan_now_ahead"), "转折后战略重规划");
}

TEST(PlanKnowledge, IsFoundByNameWhereverItStands) {
    // Wraps the object in the given number of arrays, to find the depth at which the search stops:
    // eight are looked through, nine are not.
    auto nested = [](int levels) {
        Json value = parsed(R"({"name": 5})");
        for (int level = 0; level < levels; ++level) value = Json::array({std::move(value)});
        return value;
    };
    EXPECT_TRUE(find_named_value(nested(8), "name"));
    EXPECT_FALSE(find_named_value(nested(9), "name"));

    // "Ahead_Behind_Policy-v2" must be recognised as the slot `ahead_behind_policy` despite its
    // case and suffix. The profile offers the same slot, so the result also shows that the plan
    // comes first. "secret" is not among the fields a slot passes on.
    const Json plan = parsed(R"({"slots": [{"use_as": "other"}, {"use_as": "Ahead_Behind_Policy-v2", "plan": "press",
        "secret": 1}], "a": {"cross_map_trade": {"text": "no"}}})");
    const Json profile = parsed(R"({"ahead_behind_policy": 1, "jungle_opening_plan": "clear"})");
    EXPECT_EQ(role_knowledge_slots(MatchRole::unknown, plan, profile),
              parsed(R"([{"slot": "ahead_behind_policy", "source": "coachPlan",
        "reason": "优势/劣势切换时的角色通用视频知识槽", "value": {"plan": "press", "use_as": "Ahead_Behind_Policy-v2"}}])"));
    // The role chooses the slots: the jungle takes its opening from the profile and the cross-map
    // trade from deep in the plan, but not the slot found above.
    const Json slots = role_knowledge_slots(MatchRole::jungle, plan, profile);
    ASSERT_EQ(slots.size(), 2u);
    EXPECT_EQ(slots[0]["source"].as_text(), "coachSessionProfile");
    EXPECT_EQ(slots[1]["value"]["text"].as_text(), "no");
}

TEST(PlanKnowledge, IsCutDown) {
    std::string text;
    for (int i = 0; i < 300; ++i) text += "字";
    // The limit is in characters, not bytes, which matters as this one takes three bytes in UTF-8.
    // The second argument is the depth left, and at 0 the text is cut shorter.
    EXPECT_EQ(count_characters(text_of(compact_knowledge_value(text, 3))), 260u);
    EXPECT_EQ(count_characters(text_of(compact_knowledge_value(text, 0))), 220u);

    Json many = Json::object();
    for (char key = 'a'; key <= 'z'; ++key) many.set(std::string(1, key), Json::array({1, 2, 3}));
    const Json few = compact_knowledge_value(many, 1);
    EXPECT_EQ(few.size(), 8u);
    // The first eight keys survive. Their arrays are reached with no depth left, so only the
    // number of items remains.
    EXPECT_EQ(few["h"], parsed(R"({"items": 3})"));
}

}
}
