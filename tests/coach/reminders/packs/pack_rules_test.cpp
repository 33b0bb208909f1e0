/*
 * Checks how rules from packs are recognised and compared: by origin, by the family of built-in
 * reminders they would double, by a signature of their conditions and by the moment at which they
 * fire. Moment keys file a rule so that candidates can be found, and conditions_same_moment then
 * compares two conditions exactly. The last tests cover the champions and roles for which two
 * rules can both apply, and a rule's topic.
 */
#include "coach/reminders/packs/pack_rules.hpp"
#include <fmt/format.h>
#include <gtest/gtest.h>
#include "coach/reminders/rules/rule_scope.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

namespace {

// conditions goes between the brackets as it is, so several are separated by commas. more follows
// the closing bracket and must start with a comma unless it is empty.
Json pack_rule(std::string_view conditions, std::string_view more = "") {
    return parsed(fmt::format(R"({{"origin":"plaza:a@1","conditions":[{}]{}}})", conditions, more));
}

}

TEST(PackRules, AreRecognisedByTheirOrigin) {
    struct Case {
        const char* rule;
        bool plain;
    };
    // The prefix of the origin decides, and case counts. The mere presence of branches, even as
    // null, or of _logicalRuleId is enough to make a rule not plain.
    const Case cases[] = {
        {R"({"origin":"plaza:a@1"})", true},
        {R"({"origin":"creator_pack:a"})", true},
        {R"({"origin":"Plaza:a@1"})", false},
        {R"({"origin":"postgame_recommendation"})", false},
        {R"({"origin":"plaza:a@1","branches":null})", false},
        {R"({"origin":"plaza:a@1","_logicalRuleId":"r"})", false},
    };
    for (const Case& c : cases) EXPECT_EQ(is_plain_pack_rule(parsed(c.rule)), c.plain) << c.rule;
}

TEST(PackRules, KnowWhichOfTheProgramsOwnRemindersSpeaksAlready) {
    struct Case {
        const char* condition;
        const char* more;
        const char* family;  // empty for none
    };
    const char* opening = R"({"kind":"at_time","value":140,"team":"my","position":"self"})";
    // A family is found only when the rule would really say the same: position any, speak off, a
    // limit to one role or a second condition leaves none. The objective matters too, since baron
    // belongs to resources and dragon to no family.
    const Case cases[] = {
        {R"({"kind":"stat","metric":"lane_return","team":"enemy"})", "", "returns"},
        {R"({"kind":"stat","metric":"lane_return","team":"enemy","position":"any"})", "", ""},
        {R"({"kind":"item","team":"enemy","position":"self","itemId":3157})", "", "opponents"},
        {R"({"kind":"item","team":"enemy","position":"self","itemId":3157})", R"(,"speak":false)", ""},
        {opening, "", "opening"},
        {opening, R"(,"roles":["JUNGLE"])", ""},
        {R"({"kind":"objective_spawn","objective":"baron","value":60})", "", "resources"},
        {R"({"kind":"objective_spawn","objective":"dragon","value":60})", "", ""},
        {R"({"kind":"death"},{"kind":"item","team":"enemy","itemId":3157})", "", ""},
    };
    for (const Case& c : cases)
        EXPECT_EQ(builtin_family_of_rule(pack_rule(c.condition, c.more)).value_or(""), c.family) << c.condition;
}

TEST(PackRules, HaveASignatureInWhichOnlyLogicMakesTheOrderCount) {
    // The two rules hold the same conditions in opposite order. They also differ in text and in a
    // delaySec of 0, neither of which may change the signature.
    const Json a = pack_rule(R"({"kind":"death"},{"kind":"respawn"})", R"(,"text":"a","delaySec":0)");
    const Json b = pack_rule(R"({"kind":"respawn"},{"kind":"death"})", R"(,"text":"b")");
    EXPECT_EQ(rule_condition_signature(a), rule_condition_signature(b));
    const auto with_logic = [](Json rule) {
        // Both rules get the same logic, so the order of their conditions is what now sets the
        // signatures apart.
        rule.set("conditionLogic", "all");
        return rule_condition_signature(rule);
    };
    EXPECT_NE(with_logic(a), with_logic(b));
    EXPECT_NE(rule_condition_signature(a), rule_condition_signature(pack_rule(R"({"kind":"death"})")));

    // Stored choices are filed under it.
    EXPECT_EQ(rule_condition_signature(parsed(R"({"conditions":[{"value":1,"kind":"at_time"}],"op":"and"})")),
              "81bd05b80a37ba958a494eb0fcbdf29ff3c12853011b30f1424a5c3aeef95964");
}

TEST(PackRules, AreFiledUnderTheirMoment) {
    using Keys = std::vector<std::string>;
    const Json late = pack_rule(R"({"kind":"at_time","value":62.5})");
    // Times are filed in slots of 5: 62.5 / 5 = 12.5, rounded down to 12. Times up to 5 apart
    // count as the same moment, yet they can fall into adjacent slots, as 64 and 66 do with 12 and
    // 13, so a search has to take in the neighbours.
    EXPECT_EQ(rule_moment_keys(late, MomentReach::own), Keys{"at_time:12"});
    EXPECT_EQ(rule_moment_keys(late, MomentReach::neighbours), (Keys{"at_time:11", "at_time:12", "at_time:13"}));
    // Slots round down and not towards zero: -1 / 5 = -0.2 gives -1.
    EXPECT_EQ(rule_moment_keys(pack_rule(R"({"kind":"at_time","value":-1})"), MomentReach::own), Keys{"at_time:-1"});
    // 30.0 must give the key of 30, or equal intervals would be filed apart.
    EXPECT_EQ(rule_moment_keys(pack_rule(R"({"kind":"interval","value":30.0})"), MomentReach::own),
              Keys{"interval:30"});
    // Other kinds are filed under their kind and the values that matter, written as JSON. A value
    // that the condition lacks stays as null, so the others keep their places.
    EXPECT_EQ(rule_moment_keys(pack_rule(R"({"kind":"item","team":"enemy","itemId":3157})"), MomentReach::own),
              Keys{R"(["item",["enemy",null,3157]])"});
    EXPECT_EQ(rule_moment_keys(pack_rule(R"({"kind":"death"})"), MomentReach::own), Keys{R"(["death",[]])"});
    // With two conditions no single one sets the moment, so the rule gets no key.
    EXPECT_EQ(rule_moment_keys(pack_rule(R"({"kind":"death"},{"kind":"death"})"), MomentReach::own), Keys{});
}

TEST(PackRules, FireAtTheSameMomentWhenTheirConditionsSaySo) {
    struct Case {
        const char *a, *b;
        bool same;
    };
    // Times match up to 5 apart, so 60 goes with 65 but not with 65.5. The objective any covers
    // dragon, but a missing member is no such wildcard: an Ace of my team differs from an Ace
    // without a team, and events without a name don't match even each other. Two stats match
    // although their values 1 and 2 differ.
    const Case cases[] = {
        {R"({"kind":"at_time","value":60})", R"({"kind":"at_time","value":65})", true},
        {R"({"kind":"at_time","value":60})", R"({"kind":"at_time","value":65.5})", false},
        {R"({"kind":"interval","value":60})", R"({"kind":"interval","value":60.0})", true},
        {R"({"kind":"resource_call","call":"go","objective":"any"})",
         R"({"kind":"resource_call","call":"go","objective":"dragon"})", true},
        {R"({"kind":"jungle_call","call":"gank","lane":"TOP"})", R"({"kind":"jungle_call","call":"gank","lane":"MID"})",
         false},
        {R"({"kind":"event","event":"Ace","team":"my"})", R"({"kind":"event","event":"Ace"})", false},
        {R"({"kind":"event"})", R"({"kind":"event"})", false},
        {R"({"kind":"stat","value":1})", R"({"kind":"stat","value":2})", true},
        {R"({"kind":"stat"})", R"({"kind":"death"})", false},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(conditions_same_moment(parsed(c.a), parsed(c.b)), c.same) << c.a << c.b;
        // The answer must not depend on which condition is asked first.
        EXPECT_EQ(conditions_same_moment(parsed(c.b), parsed(c.a)), c.same) << c.a << c.b;
    }
}

TEST(RuleScope, OverlapsUnlessChampionsOrRolesExcludeEachOther) {
    struct Case {
        const char *a, *b;
        bool same;
    };
    // Wukong and MonkeyKing are two names of one champion. Zed as own champion and Ahri as
    // opponent don't exclude each other, because they fill different places. Missing roles leave a
    // rule open to TOP, whereas an empty list doesn't even meet MID.
    const Case cases[] = {
        {R"({"matchScope":{"ownChampion":"Wukong"}})", R"({"matchScope":{"ownChampion":"MonkeyKing"}})", true},
        {R"({"matchScope":{"ownChampion":"Zed"}})", R"({"matchScope":{"ownChampion":"Ahri"}})", false},
        {R"({"matchScope":{"ownChampion":"Zed"}})", R"({"matchScope":{"laneOpponent":"Ahri"}})", true},
        {R"({"roles":["TOP"]})", R"({"roles":["MID"]})", false},
        {R"({"roles":["TOP","MID"]})", R"({"roles":["MID"]})", true},
        {R"({"roles":[]})", R"({"roles":["MID"]})", false},
        {R"({"roles":["TOP"]})", R"({})", true},
    };
    for (const Case& c : cases) EXPECT_EQ(same_match_scope(parsed(c.a), parsed(c.b)), c.same) << c.a << c.b;
}

TEST(RuleScope, TellsTopicAndRoles) {
    // A topic that is present wins even when it is empty. Without one the conditions are searched,
    // and a later condition can supply it, as in the next check.
    EXPECT_EQ(rule_topic(parsed(R"({"topic":"","conditions":[{"kind":"jungle_call"}]})")), "");
    EXPECT_EQ(rule_topic(parsed(R"({"conditions":[{"kind":"death"},{"kind":"jungle_call"}]})")), "jungle");
    EXPECT_EQ(rule_topic(parsed(R"({"conditions":[{"kind":"death"}]})")), std::nullopt);
    // Entries that aren't text are dropped and the rest sorted. If none are left, the result is
    // null and not an empty list.
    EXPECT_EQ(sorted_rule_roles(parsed(R"({"roles":["SUPPORT",3,"ADC"]})")), parsed(R"(["ADC","SUPPORT"])"));
    EXPECT_TRUE(sorted_rule_roles(parsed(R"({"roles":[3]})")).is_null());
}

}
