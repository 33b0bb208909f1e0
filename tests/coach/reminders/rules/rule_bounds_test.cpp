/*
 * Checks the numeric limits put on reminder rules when a new set replaces a stored one. Each test
 * passes both sets to check_reminder_numeric_bounds, since a fault that was already stored is let
 * through and a new one isn't. A refusal comes back as an error whose text is either a plain code
 * or JSON naming the field and its range. The helper refused() shortens the JSON kind to one line
 * for the tables.
 */
#include "coach/reminders/rules/rule_bounds.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/library/rules.hpp"

namespace tarnivel::coach {
namespace {

// The conditions are a comma-separated list without brackets, so an empty string gives a rule with
// no conditions. The id is the same for new and stored sets, which makes them versions of one
// rule.
Json rules_with(std::string_view conditions) {
    return Json::array({Json::object({{"id", "r1"}, {"conditions", parsed(fmt::format("[{}]", conditions))}})});
}

// What is wrong with new conditions, as "field least..most", where these were stored before
std::string refused(std::string_view conditions, std::string_view stored = "") {
    const auto checked = check_reminder_numeric_bounds(rules_with(conditions), rules_with(stored));
    if (checked) return "";
    // The error text is parsed as JSON, so this helper suits refusals of a condition's number and
    // not the plain codes that other tests compare through outcome().
    const Json error = parsed(checked.error().text());
    return fmt::format("{} {}..{}", error["field"].as_text().value_or("?"), error["min"].to_text(),
                       error["max"].to_text());
}

TEST(RuleBounds, HoldForNewConditions) {
    struct Case {
        const char *condition, *refusal;
    };
    // The limits depend on the rest of the condition. The value of an objective_state counts with
    // spawn_within, and minValue must stay below value: with 10 it may be 9 at most. A missing
    // withinSeconds is refused while a missing minLevel isn't. The alive_diff of 2.5 lies inside
    // its printed range and is still refused.
    const Case cases[] = {
        {R"({"kind": "stat", "value": 2.5})", ""},
        {R"({"kind": "stat", "metric": "lane_return", "value": 301})", "value 0.0..300.0"},
        {R"({"kind": "alive_diff", "value": 2.5, "withinSeconds": 5})", "value -5.0..5.0"},
        {R"({"kind": "alive_diff", "value": 2})", "withinSeconds 0.0..60.0"},
        {R"({"kind": "roster"})", ""},
        {R"({"kind": "roster", "minLevel": 19})", "minLevel 1.0..18.0"},
        {R"({"kind": "objective_state", "state": "alive"})", ""},
        {R"({"kind": "objective_state", "state": "spawn_within", "value": 0})", "value 1.0..300.0"},
        {R"({"kind": "objective_spawn", "value": 10, "minValue": 9})", ""},
        {R"({"kind": "objective_spawn", "value": 10, "minValue": 10})", "minValue 1.0..9.0"},
        {R"({"kind": "death"})", ""},
    };
    for (const Case& c : cases) EXPECT_EQ(refused(c.condition), c.refusal) << c.condition;
}

TEST(RuleBounds, LeaveWhatWasStoredBefore) {
    // The second text differs from the first just by an extra member, and that is enough for the
    // stored one not to excuse it.
    const std::string spawn = R"({"kind": "objective_spawn", "value": 0})",
                      other = R"({"kind": "objective_spawn", "value": 0, "a": 1})",
                      retired = R"({"kind": "stat", "team": "enemy", "metric": "level", "value": 6})";
    EXPECT_EQ(refused(spawn, spawn), "");
    EXPECT_EQ(refused(other, spawn), "value 1.0..300.0");
    // The level 6 lies within 1 to 18, so it's the retired combination that is refused here and
    // not the number.
    EXPECT_EQ(refused(retired), "retired_enemy_level 1.0..18.0");
    EXPECT_EQ(refused(retired, retired), "");
    EXPECT_EQ(refused(retired + "," + retired, retired), "retired_enemy_level 1.0..18.0") << "one excuses one";
}

TEST(RuleBounds, ANewRuleIsHeardReadOrSeen) {
    const auto rules = [](std::string_view delivery) { return Json::array({stored_rule("r1", delivery)}); };
    const Json silent = rules(R"({"speak": false, "showText": false})");
    EXPECT_EQ(outcome(check_reminder_numeric_bounds(silent, {})), "invalid_reminder");
    // The stored rule with the same id could be noticed, so making it silent counts as a new
    // fault. Being stored before helps a rule only if it was silent then too.
    EXPECT_EQ(outcome(check_reminder_numeric_bounds(silent, rules("{}"))), "invalid_reminder");
    EXPECT_EQ(outcome(check_reminder_numeric_bounds(silent, silent)), "") << "stored before";
    for (const char* noticed : {R"({"speak": false, "showText": true})", R"({"speak": false, "sound": "ding"})"})
        EXPECT_EQ(outcome(check_reminder_numeric_bounds(rules(noticed), {})), "") << noticed;
}

TEST(RuleBounds, NameTheConditionAndItsRule) {
    // The parent and its branch both hold a before_time of 0. The error names the branch "a" and
    // index 1, the second place in the branch's own list, counted from 0.
    const Json branched = parsed(R"([{"id": "r1", "conditions": [{"kind": "before_time", "value": 0}], "branches": [
        {"id": "a", "conditions": [{"kind": "death"}, {"kind": "before_time", "value": 0}]}]}])");
    EXPECT_EQ(
        outcome(check_reminder_numeric_bounds(branched, {})),
        R"({"conditionIndex":1,"error":"invalid_condition","field":"value","max":14400.0,"min":1.0,"ruleId":"a"})");
    EXPECT_EQ(outcome(check_reminder_numeric_bounds({}, {})), "invalid_reminders");
}

}
}
