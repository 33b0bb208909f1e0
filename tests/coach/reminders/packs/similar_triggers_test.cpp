/*
 * Two rules are compared by their conditions to see whether both could be meant for the same
 * moment. Contradictions in time, level, objective, event side, item or roster make them
 * incompatible, while conditions with nothing in common don't. Each pair is wrapped into minimal
 * rules and asked in both orders.
 */
#include "coach/reminders/packs/similar_triggers.hpp"
#include <fmt/format.h>
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {

TEST(SimilarTriggers, AreCompatibleUnlessTheirConditionsRuleItOut) {
    struct Case {
        const char* name;
        const char *a, *b;  // conditions
        bool compatible;
    };
    // The rows sit on both sides of each limit: times 40 seconds apart are compatible and 50 apart
    // are not, levels may differ by one but not by two. The opening still goes with second 90, no
    // longer with 120. Once one rule also has a time, the gap between levels 6 and 8 stops
    // counting.
    const Case cases[] = {
        {"opening", R"({"kind":"opening_once"})", R"({"kind":"at_time","value":90})", true},
        {"after the opening", R"({"kind":"opening_once"})", R"({"kind":"at_time","value":120})", false},
        {"near", R"({"kind":"at_time","value":300})", R"({"kind":"at_time","value":340})", true},
        {"far", R"({"kind":"at_time","value":300})", R"({"kind":"at_time","value":350})", false},
        {"next level", R"({"kind":"stat","metric":"level","value":6})", R"({"kind":"stat","metric":"level","value":7})",
         true},
        {"later level", R"({"kind":"stat","metric":"level","value":6})",
         R"({"kind":"stat","metric":"level","value":8})", false},
        {"levels don't matter beside a time", R"({"kind":"stat","metric":"level","value":6})",
         R"({"kind":"stat","metric":"level","value":8},{"kind":"at_time","value":300})", true},
        {"other objective", R"({"kind":"objective_spawn","objective":"dragon"})",
         R"({"kind":"objective_spawn","objective":"baron"})", false},
        {"other side's event", R"({"kind":"event","event":"Ace","team":"my"})",
         R"({"kind":"event","event":"Ace","team":"enemy"})", false},
        {"same item", R"({"kind":"item","team":"enemy","itemId":3157})",
         R"({"kind":"item","team":"enemy","itemId":3157})", true},
        {"other item", R"({"kind":"item","team":"enemy","itemId":3157})",
         R"({"kind":"item","team":"enemy","itemId":3140})", false},
        {"with and without a champion", R"({"kind":"roster","team":"enemy","championKey":"zed"})",
         R"({"kind":"roster","team":"enemy","championKey":"zed","present":false})", false},
        {"nothing in common", R"({"kind":"death"})", R"({"kind":"item","itemId":1})", true},
    };
    for (const Case& c : cases) {
        // The text goes inside the brackets of an array, so one row can give several conditions
        // separated by commas. Doubled braces are how fmt writes a single one.
        const auto rule = [](const char* conditions) {
            return parsed(fmt::format(R"({{"conditions":[{}]}})", conditions));
        };
        EXPECT_EQ(triggers_compatible(rule(c.a), rule(c.b)), c.compatible) << c.name;
        EXPECT_EQ(triggers_compatible(rule(c.b), rule(c.a)), c.compatible) << c.name;
    }
}

TEST(SimilarTriggers, LookAtTheRosterOnlyWhereItMustHold) {
    // The same rule is changed step by step. Under "or" the champion need not be there, so nothing
    // is contradicted; under "and" he must be, which clashes with the other rule.
    Json with = parsed(R"({"op":"or","conditions":[{"kind":"roster","championKey":"zed"}]})");
    const Json without = parsed(R"({"conditions":[{"kind":"roster","championKey":"zed","present":false}]})");
    EXPECT_TRUE(triggers_compatible(with, without));
    with.set("op", "and");
    EXPECT_FALSE(triggers_compatible(with, without));
    // op is still "and" here: the mere presence of conditionLogic is enough to stop the roster
    // from being taken as required.
    with.set("conditionLogic", Json());
    EXPECT_TRUE(triggers_compatible(with, without));
}

}
