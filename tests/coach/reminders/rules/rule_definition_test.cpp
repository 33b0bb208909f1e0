/*
 * Checks when two stored rules count as the same reminder. Each case lays two sets of changes over
 * the same base rule and asks both same_rule_content and rule_definition_text. The two must agree,
 * with equal texts exactly where the rules are the same.
 */
#include "coach/reminders/rules/rule_definition.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/library/rules.hpp"

namespace tarnivel::coach {
namespace {

// The same two conditions in either order, to see when order counts.
constexpr std::string_view two = R"({"kind": "a", "value": 1}, {"kind": "b"})",
                           swapped = R"({"kind": "b"}, {"kind": "a", "value": 1})";

TEST(RuleDefinition, TellsWhetherTwoRulesAreTheSameReminder) {
    struct Case {
        std::string one, other;
        bool is_same;
    };
    // The second argument is pasted in right after the list, so it must be empty or begin with a
    // comma.
    const auto with = [](std::string_view conditions, std::string_view more) {
        return fmt::format(R"({{"conditions": [{}]{}}})", conditions, more);
    };
    // Order stops being free once something depends on it, as condition logic does by index. A
    // placeholder in the text has the same effect.
    const std::string logic = R"(, "conditionLogic": [["a"]])", value = R"(, "text": "{respawn_in}")";
    // The name, id, enabled and sessionOnly of a rule don't count, and neither does a branch's id,
    // but a branch's enabled does. Numbers are compared by value, so 30 equals 30.0, and roles are
    // compared without regard to order.
    const Case cases[] = {
        {R"({})", R"({"id": "r2", "name": "N", "enabled": false, "sessionOnly": true})", true},
        {R"({})", R"({"text": "Ward later."})", false},
        {with(two, ""), with(swapped, ""), true},
        {with(two, logic), with(swapped, logic), false},
        {with(two, value), with(swapped, value), false},
        {R"({"cooldownSec": 30})", R"({"cooldownSec": 30.0})", true},
        {R"({})", R"({"delaySec": 0, "speak": true})", true},
        {R"({})", R"({"speak": false})", false},
        {R"({"roles": ["TOP", "ADC"]})", R"({"roles": ["ADC", "TOP"]})", true},
        {R"({"branches": [{"id": "a", "enabled": true}]})", R"({"branches": [{"id": "b", "enabled": true}]})", true},
        {R"({"branches": [{"id": "a", "enabled": true}]})", R"({"branches": [{"id": "a", "enabled": false}]})", false},
        {fmt::format(R"({{"branches": [{{"conditions": [{}]}}]}})", two),
         fmt::format(R"({{"branches": [{{"conditions": [{}]}}]}})", swapped), true},
    };
    for (const Case& c : cases) {
        const Json one = stored_rule("r1", c.one), other = stored_rule("r1", c.other);
        EXPECT_EQ(same_rule_content(one, other), c.is_same) << c.one << " " << c.other;
        EXPECT_EQ(rule_definition_text(one) == rule_definition_text(other), c.is_same) << c.one << " " << c.other;
    }
    Json scoped = stored_rule();
    scoped.set("matchScope", nullptr);
    // A matchScope of null is a difference of its own and isn't smoothed away like the defaults
    // above.
    EXPECT_FALSE(same_rule_content(stored_rule(), scoped));
}

}
}
