/*
 * Checks the guards that tell whether a change would touch reminder rules with branches or with a
 * light. One pair of functions compares two lists of rules, another looks up in the library what
 * an action would reach, and the last reads a request in plain words. Branches and light are
 * judged apart, so a change may touch either, both or neither.
 */
#include "coach/speech/reminder_surface_guard.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(ReminderSurfaceGuard, RulesWithBranchesAndLightsKeepTheirForm) {
    struct Case {
        const char *before, *after;
        bool branches, light;
    };
    // For branches the rules before the change count: editing or removing such a rule touches
    // them, adding one doesn't. For light a new rule counts, too. An empty list of branches is
    // enough, null is not, and a light of 1 is none. Changing only "enabled" leaves the light
    // untouched. What isn't a list of rules counts as touching both.
    const Case cases[] = {
        {R"([{"id": 1, "branches": null, "enabled": true}])", R"([{"id": 1, "branches": null, "enabled": false}])",
         false, false},
        {R"([{"id": 1, "branches": []}])", R"([{"id": 1, "branches": [], "text": "x"}])", true, false},
        {R"([{"id": 1, "branches": []}])", R"([{"id": 1}])", true, false},
        {R"([{"id": 1, "branches": []}])", "[]", true, false},
        {"[]", R"([{"id": 1, "branches": []}])", false, false},
        {R"([{"id": 7}])", R"([{"id": 7.0, "light": {}}])", false, true},
        {"[]", R"([{"id": 1, "light": {}}])", false, true},
        {R"([{"id": 1, "tier": "official"}])", "[]", false, true},
        {R"([{"id": 1, "tier": null, "light": 1}])", "[]", false, false},
        {R"([{"id": 1, "light": {}, "enabled": true}])", R"([{"id": 1, "light": {}}])", false, false},
        {R"([{"id": 1, "text": "a"}])", R"([{"id": 1, "conditions": [{"kind": "jungle_call"}]}])", false, true},
        {"{}", "[]", true, true},
    };
    for (const Case& c : cases) {
        const Json before = parsed(c.before), after = parsed(c.after);
        EXPECT_EQ(rules_change_touches_branches(before, after), c.branches) << c.before << c.after;
        EXPECT_EQ(rules_change_touches_light(before, after), c.light) << c.before << c.after;
    }
}

TEST(ReminderSurfaceGuard, ActionsOnTheLibraryAreMeasuredByWhatTheyTouch) {
    // Rule a has a light, b has branches and c has neither, so the answers below show which rule
    // an action was traced to.
    const Json library = parsed(R"({"looseRules": [{"id": "a", "light": {}}],
        "decks": [{"id": "d", "rules": [{"id": "b", "branches": []}]}, {"id": "e", "rules": [{"id": "c"}]}]})");
    struct Case {
        const char* action;
        bool branches, light;
    };
    // Deleting a deck is judged by the rules inside it, and an unknown id touches nothing. An
    // imported item is judged by its own rules. With only a code there are no rules to look at,
    // and that counts as light but not as branches. Renaming touches neither, even with the ids of
    // such rules.
    const Case cases[] = {
        {R"({"action": "delete", "deckId": "d"})", true, false},
        {R"({"action": "delete", "deckId": "e"})", false, false},
        {R"({"action": "delete", "deckId": "f"})", false, false},
        {R"({"action": "move_rule", "ruleId": "a"})", false, true},
        {R"({"action": "move_rule", "ruleId": "b"})", true, false},
        {R"({"action": "move_rule", "ruleId": "x"})", false, false},
        {R"({"action": "import_pack", "item": {"rules": [{"branches": 1, "tier": "x"}]}})", true, true},
        {R"({"action": "import_pack", "code": "abc"})", false, true},
        {R"({"action": "import_official_pack"})", false, true},
        {R"({"action": "rename", "deckId": "d", "ruleId": "a"})", false, false},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(library_action_touches_branches(library, parsed(c.action)), c.branches) << c.action;
        EXPECT_EQ(library_action_touches_light(library, parsed(c.action)), c.light) << c.action;
    }
    // Capitals don't matter, and the word "light" alone isn't enough.
    EXPECT_TRUE(text_asks_for_light("Turn On The Light when he comes"));
    EXPECT_FALSE(text_asks_for_light("a light meal"));
}

}
}
