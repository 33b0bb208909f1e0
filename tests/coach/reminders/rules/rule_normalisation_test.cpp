/*
 * Checks how rules are brought into their normal form before use. Team weights are merged and
 * rounded in place, while normalize_reminder_rules returns a new set or an error for the whole of
 * it. The tests read the result back as JSON and look at the filled-in defaults, the fields shown
 * for a rule with branches, and the error codes.
 */
#include "coach/reminders/rules/rule_normalisation.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/library/rules.hpp"

namespace tarnivel::coach {
namespace {

TEST(RuleNormalisation, GivesEachPositionOneRoundedWeight) {
    struct Case {
        const char *given, *normal;
    };
    // A missing weight counts as 1, and weights end up in tenths from 0.1 to 10: 0 is raised to
    // 0.1, 25 cut to 10, and 1.26 rounded to 1.3. A negative weight or one given as text is
    // refused, not corrected. The entries also come out in a fixed order, with "any" before "team"
    // though given after it.
    const Case cases[] = {
        {R"([{"position":"TOP","weight":0.04},{"position":"TOP"}])", R"([{"position":"TOP","weight":1}])"},
        {R"([{"position":"MID","weight":0}])", R"([{"position":"MID","weight":0.1}])"},
        {R"([{"position":"ADC","weight":25}])", R"([{"position":"ADC","weight":10}])"},
        {R"([{"position":"team"},{"position":"any","weight":1.26}])",
         R"([{"position":"any","weight":1.3},{"position":"team","weight":1}])"},
        {R"([])", "invalid_terms"},
        {R"({})", "invalid_terms"},
        {R"([{"position":"MID","weight":-1}])", "invalid_terms"},
        {R"([{"position":"MID","weight":"1"}])", "invalid_terms"},
        {R"([{"position":"self"}])", "invalid_terms"},
    };
    for (const Case& c : cases) {
        // One side is enough, as the missing "my" isn't an error here.
        Json difference = Json::object({{"enemy", parsed(c.given)}});
        const auto done = normalize_team_weights(difference);
        // On success the changed side is compared and on failure the error text, so one column of
        // the table serves both.
        EXPECT_EQ(done ? std::as_const(difference)["enemy"].to_text() : done.error().text(), c.normal) << c.given;
    }
}

TEST(RuleNormalisation, FillsInWhatAConditionLacks) {
    struct Case {
        const char *condition, *key;
        Json value;
    };
    // The default depends on the kind: 45 and 10 seconds for two kinds that share the field. The
    // second case shows that a number already given, 50, isn't overwritten.
    const Case cases[] = {
        {R"({"kind": "recent_structure_kill", "team": "my", "position": "self", "compare": "gte"})", "seconds", 45},
        {R"({"kind": "recent_structure_kill", "team": "my", "position": "self", "compare": "gte", "seconds": 50})",
         "seconds", 50},
        {R"({"kind": "alive_lead_ending", "team": "my", "position": "self", "compare": "gte"})", "seconds", 10},
        {R"({"kind": "local_fight_odds", "result": "favorable"})", "horizonSeconds", 20},
    };
    for (const Case& c : cases) {
        Json rule = stored_rule();
        rule.set("conditions", Json::array({parsed(c.condition)}));
        const auto normal = normalize_reminder_rules(Json::array({rule}));
        // ASSERT and not EXPECT, because the next line opens the result and may not do so after a
        // failure.
        ASSERT_TRUE(normal) << normal.error().text() << c.condition;
        EXPECT_EQ((*normal)[0]["conditions"][0][c.key], c.value) << c.condition;
    }
}

TEST(RuleNormalisation, ShowsARuleWithBranchesAsItsFirstOne) {
    // The parent's red light must vanish, since the first branch has none. Copying over just the
    // fields the branch does have would leave it there.
    Json rule = stored_rule("r1", R"({"text": "Old", "light": {"color": "red"}})");
    rule.set("branches", Json::array({stored_rule("a", R"({"text": "A", "cooldownSec": 5})"), stored_rule("b")}));
    const auto normal = normalize_reminder_rules(Json::array({rule}));
    ASSERT_TRUE(normal) << normal.error().text();
    const Json& shown = (*normal)[0];
    EXPECT_EQ(shown["text"], "A");
    EXPECT_EQ(shown["cooldownSec"], 5);
    EXPECT_FALSE(shown.contains("light"));
}

TEST(RuleNormalisation, RefusesTheWholeSetForOneFault) {
    // A branch may not have branches itself, not even an empty list of them.
    Json nested = stored_rule("r1", R"({"branches": [{"id": "a", "branches": []}]})");
    struct Case {
        Json rules;
        const char* error;
    };
    // The string has 3 times 2 to the 20th, or 3145728, characters and isn't an array either, yet
    // it's called too large. Size is therefore judged before shape.
    const Case cases[] = {
        {Json::object(), "invalid_rules"},
        {std::string(3 << 20, 'x'), "rules_too_large"},
        {Json::array({stored_rule(), 1}), "invalid_rule"},
        {Json::array({stored_rule("r1", R"({"branches": {}})")}), "invalid_reminder_branches"},
        {Json::array({nested}), "invalid_reminder_branches"},
        {Json::array({stored_rule(), stored_rule()}), "invalid_reminder"},
    };
    for (const Case& c : cases) EXPECT_EQ(outcome(normalize_reminder_rules(c.rules)), c.error);
}

}
}
