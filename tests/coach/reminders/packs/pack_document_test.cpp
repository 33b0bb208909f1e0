/*
 * Checks the validation of reminder packs from the smallest part to the whole: single texts and
 * placeholders, the engine number that rules and conditions need, then full documents. pack builds
 * a document that passes and the cases change parts of it, so an outcome points at the change.
 * check_pack_document gives either a document in normal form or an error text, in which a fault
 * inside a rule is preceded by the rule's place. The last test goes the other way and strips a
 * player's rules for export.
 */
#include "coach/reminders/packs/pack_document.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/packs/pack_engines.hpp"
#include "coach/reminders/packs/pack_texts.hpp"
#include "coach/reminders/rules/placeholder_names.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

namespace {

const Json plain_rule = parsed(R"({"text":"Ward now.","op":"and","cooldownSec":30,"conditions":[
    {"kind":"at_time","value":300,"team":"my","position":"self","compare":"gte"}]})");

// It passes.
Json pack(std::string_view changes = "{}") {
    Json document = parsed(R"({"fmt":"tarnivel_plaza_item_v1","kind":"reminder_pack","engine":1,"locale":"en-US",
        "name":"Mine","description":"","scope":{"championKeys":[],"positions":[]},"builtins":[]})");
    // The rules are set before the changes are laid over, so a case can still replace them, for
    // example with an empty list.
    document.set("rules", Json::array({plain_rule}));
    return changed(std::move(document), changes);
}
Json pack_with_rule(std::uint64_t engine, std::string_view changes) {
    Json document = pack();
    document.set("engine", engine);
    // The rule under test comes second, after one that is in order, so the errors below name
    // pack_rule_2 and prove that the place is counted.
    document.set("rules", Json::array({plain_rule, changed(plain_rule, changes)}));
    return document;
}

std::string outcome(const Json& document) {
    const auto checked = check_pack_document(document);
    return checked ? "ok" : checked.error().text();
}

}

TEST(PackTexts, HoldNothingThatLeadsAway) {
    struct Case {
        const char* text;
        bool safe;
    };
    const Case cases[] = {
        {"Dragon at 12:30, 1300 gold", true},
        {"version v1.2, 2-1", true},
        {"call 12345", false},
        {"１２３４５", false},
        {"see WWW.", false},
        {"ftp://", false},
        {"example.com", false},
        {"example.com看看", true},  // no address ends like this
        {"example.com，看看", false},
        {"U.S.A", true},
        {"a\u200Bb", false},
        {"a\u202Eb", false},
        {"a\uE000b", false},
        {"two\nlines", false},
        {"  ", false},
    };
    for (const Case& c : cases) EXPECT_EQ(check_pack_text(c.text, 40).has_value(), c.safe) << c.text;
    // The limit is inclusive: 40 characters pass and 41 don't.
    EXPECT_TRUE(check_pack_text(std::string(40, 'a'), 40));
    EXPECT_FALSE(check_pack_text(std::string(41, 'a'), 40));
    // Empty text needs the caller's explicit leave; by default even a blank one is refused, as the
    // last case above shows.
    EXPECT_TRUE(check_pack_text("", 40, EmptyText::allowed));
    // Line breaks are fine in a multiline text, unlike in the single-line check above, but breaks
    // alone don't make a text.
    EXPECT_TRUE(check_pack_multiline_text("two\r\nlines"));
    EXPECT_FALSE(check_pack_multiline_text("\n\n"));
    // Member names aren't checked, only values, so an address passes as a name. The second
    // document shows that a value is also found inside an object within an array.
    EXPECT_TRUE(check_pack_value_texts(parsed(R"({"www.a.com":["fine"]})")));
    EXPECT_FALSE(check_pack_value_texts(parsed(R"(["fine",{"a":"www.a.com"}])")));
}

TEST(PackTexts, KnowTheirPlaceholders) {
    // A new opening brace starts the name afresh, so {b{c} gives only c, and {e gives nothing
    // because it is never closed.
    EXPECT_EQ(placeholders_in("{a} {b{c} d} {e"), (std::vector<std::string_view>{"a", "c"}));
    EXPECT_EQ(placeholder_engine("respawn_in"), 1u);
    EXPECT_EQ(placeholder_engine("enemy_top"), 10u);
    // An unknown name has no engine, and case counts.
    EXPECT_EQ(placeholder_engine("Place"), std::nullopt);
    // The number runs from 1 to 99 without a leading zero, and a suffix such as _lead may follow
    // it.
    for (const char* name : {"value1", "value99", "value1_lead"}) EXPECT_TRUE(is_numbered_value(name)) << name;
    for (const char* name : {"value0", "value100", "value01", "value"}) EXPECT_FALSE(is_numbered_value(name)) << name;
}

TEST(PackEngines, AreAsNewAsWhatARuleUses) {
    struct Case {
        const char* changes;
        std::uint64_t engine;
    };
    // Not only the kind of a condition decides but also its details: elder needs engine 1 and fire
    // 2, teleport 4 and flash 7, and the early phase needs 8 for JUNGLE but 10 for MID. Conditions
    // inside a branch count as well, as lane_wave shows with 12. The plain rule in front needs
    // only 1, so the highest need in the list wins.
    const Case cases[] = {
        {"{}", 1},
        {R"({"speak":true})", 2},
        {R"({"conditions":[{"kind":"event","event":"DragonKill","dragonType":"elder"}]})", 1},
        {R"({"conditions":[{"kind":"event","event":"DragonKill","dragonType":"fire"}]})", 2},
        {R"({"sound":"ding"})", 3},
        {R"({"text":"{place}"})", 4},
        {R"({"conditions":[{"kind":"roster","summoner":"teleport","team":"my"}]})", 4},
        {R"({"conditions":[{"kind":"roster","summoner":"flash","team":"my"}]})", 7},
        {R"({"branches":[{"text":"a"}]})", 5},
        {R"({"branches":[{"text":"a","conditionLogic":{}}]})", 6},
        {R"({"conditions":[{"kind":"flash_down"}]})", 7},
        {R"({"conditions":[{"kind":"opening_once"}]})", 8},
        {R"({"conditions":[{"kind":"roster","phase":"early","position":"JUNGLE"}]})", 8},
        {R"({"conditions":[{"kind":"roster","phase":"early","position":"MID"}]})", 10},
        {R"({"conditions":[{"kind":"enemy_jungler_seen","area":"my_side"}]})", 9},
        {R"({"conditions":[{"kind":"enemy_role_unseen","mode":"roam"}]})", 11},
        {R"({"branches":[{"conditions":[{"kind":"lane_wave","state":"priority_even"}]}]})", 12},
        {R"({"name":"a name that has more than forty characters"})", 13},
    };
    for (const Case& c : cases)
        EXPECT_EQ(minimal_pack_engine(Json::array({plain_rule, changed(plain_rule, c.changes)})), c.engine)
            << c.changes;
    // An empty list needs the lowest engine. The number of rules matters too: 21 plain rules, each
    // content with engine 1, need 5 together.
    EXPECT_EQ(minimal_pack_engine(Json::array()), 1u);
    EXPECT_EQ(minimal_pack_engine(Json(Json::Items(21, plain_rule))), 5u);
}

TEST(PackEngines, RefuseConditionsTheyDontKnow) {
    struct Case {
        const char* condition;
        std::uint64_t members, kinds;  // the first engines that know them; 14 for none
    };
    // Members and kinds are judged apart, and neither number follows from the other: the members
    // of objective_state are known from 3 but its kind from 4, while a teleport roster has 3 for
    // its members and 1 for its kind. Values count as well, since roaming is known for MID from 11
    // and for ADC in no engine.
    const Case cases[] = {
        {R"({"kind":"jungle_call","call":"gank"})", 2, 2},
        {R"({"kind":"roster","summoner":"teleport"})", 3, 1},
        {R"({"kind":"flash_down"})", 1, 7},
        {R"({"kind":"objective_state","objective":"dragon","state":"up"})", 3, 4},
        {R"({"kind":"opening_once"})", 1, 8},
        {R"({"kind":"enemy_role_unseen","mode":"roam","team":"enemy","position":"MID"})", 11, 9},
        {R"({"kind":"enemy_role_unseen","mode":"roam","team":"enemy","position":"ADC"})", 14, 9},
        {R"({"kind":"tomorrow","hope":1})", 14, 14},
    };
    for (const Case& c : cases) {
        const Json conditions = Json::array({parsed(c.condition)});
        // Both counts climb until an engine finds nothing newer than itself. The bound 14 is one
        // above the newest engine, 13, and ends the loop for conditions that no engine knows.
        std::uint64_t members = 1, kinds = 1;
        while (members < 14 && has_newer_condition_members(conditions, members)) ++members;
        while (kinds < 14 && has_newer_condition_kinds(conditions, kinds)) ++kinds;
        EXPECT_EQ(members, c.members) << c.condition;
        EXPECT_EQ(kinds, c.kinds) << c.condition;
    }
}

TEST(PackDocument, IsCheckedAsAWhole) {
    struct Case {
        Json document;
        const char* outcome;
    };
    // pack_requires_update stands for what a newer program might read, such as kind theme or
    // engine 14, while engine 0 is plainly invalid and 1.5 gets an error of its own. Some members
    // depend on the engine: coverChampion fails at 1 and passes at 10, and opponentKeys fails at 6
    // and passes at 7. Positions and builtins must not repeat an entry. A pack may have no rules
    // as long as it has a builtin.
    const Case cases[] = {
        {pack(), "ok"},
        {Json::array(), "invalid_pack"},
        {pack(R"({"fmt":"other"})"), "unsupported_pack_format"},
        {pack(R"({"kind":"theme"})"), "pack_requires_update"},
        {pack(R"({"engine":14})"), "pack_requires_update"},
        {pack(R"({"engine":0})"), "invalid_pack"},
        {pack(R"({"engine":1.5})"), "invalid_pack_engine"},
        {pack(R"({"extra":1})"), "invalid_pack"},
        {pack(R"({"coverChampion":"Ahri"})"), "invalid_pack"},
        {pack(R"({"engine":10,"coverChampion":"Ahri"})"), "ok"},
        {pack(R"({"name":"www.a.com"})"), "unsafe_pack_text"},
        {pack(R"({"locale":"en-us"})"), "invalid_pack_locale"},
        {pack(R"({"scope":{"championKeys":[],"positions":["TOP","TOP"]}})"), "invalid_pack_scope"},
        {pack(R"({"engine":6,"scope":{"championKeys":[],"positions":[],"opponentKeys":[]}})"), "invalid_pack_scope"},
        {pack(R"({"engine":7,"scope":{"championKeys":[],"positions":[],"opponentKeys":[]}})"), "ok"},
        {pack(R"({"builtins":["resources","resources"]})"), "invalid_pack_builtins"},
        {pack(R"({"builtins":["resources"],"rules":[]})"), "ok"},
        {pack(R"({"rules":[]})"), "invalid_pack_rules"},
        {pack(R"({"source":{"entryId":"abc","revision":1}})"), "ok"},
        {pack(R"({"source":{"entryId":"abc","revision":0}})"), "invalid_pack_source"},
        {pack(R"({"source":{"entryId":"abc","revision":1,"kind":"plaza","packId":"abc"}})"), "invalid_pack_source"},
        {pack(R"({"source":{"entryId":"abc","revision":1,"kind":"creator_pack","packId":"ab"}})"),
         "invalid_pack_source"},
    };
    for (const Case& c : cases) EXPECT_EQ(outcome(c.document), c.outcome) << c.document.to_text();
}

TEST(PackDocument, TellsWhichRuleIsWrong) {
    // The plain rule as text without its opening brace. A case writes its own brace and extra
    // members first, and this supplies the rest, including the closing brace.
    const std::string branch = plain_rule.to_text().substr(1);
    struct Case {
        std::uint64_t engine;
        std::string changes;
        const char* outcome;
    };
    // Text may be empty when speak is off and a light is given, but not by itself. A branch must
    // say whether it is enabled and, like a rule, must not have an id; its error carries both
    // places, as in pack_rule_2:pack_rule_1. A championBook needs a teachingCardSource, which may
    // hold line breaks, and engine 13: the same kind of rule at 12 asks for an update.
    const Case cases[] = {
        {1, R"({"text":"{value0}"})", "pack_rule_2:pack_unknown_variable"},
        {1, R"({"speak":true})", "pack_rule_2:pack_requires_update"},
        {2, R"({"speak":false,"text":"","light":{"color":"red"}})", "ok"},
        {2, R"({"text":""})", "pack_rule_2:unsafe_pack_text"},
        {2, R"({"id":"mine"})", "pack_rule_2:invalid_pack_rule_fields"},
        {2, R"({"conditions":[]})", "pack_rule_2:invalid_conditions"},
        {5, R"({"branches":[]})", "pack_rule_2:invalid_pack_rules"},
        {5, R"({"branches":[{"enabled":true,)" + branch + "]}", "ok"},
        {5, R"({"branches":[{)" + branch + "]}", "pack_rule_2:invalid_pack_rule"},
        {5, R"({"branches":[{"enabled":true,"id":"a",)" + branch + "]}",
         "pack_rule_2:pack_rule_1:invalid_pack_rule_fields"},
        {5, R"({"unsupportedBranches":[]})", "pack_rule_2:invalid_pack_rule_fields"},
        {13, R"({"championBook":{},"branches":[{"enabled":true,)" + branch + "]}", "pack_rule_2:invalid_pack_text"},
        {13,
         R"({"championBook":{},"teachingCardSource":"a\nb","branches":[{"enabled":true,"sourceSentence":1,)" + branch +
             "]}",
         "ok"},
        {12, R"({"championBook":{},"teachingCardSource":"a","branches":[{"enabled":true,)" + branch + "]}",
         "pack_rule_2:pack_requires_update"},
    };
    for (const Case& c : cases) EXPECT_EQ(outcome(pack_with_rule(c.engine, c.changes)), c.outcome) << c.changes;
}

TEST(PackDocument, ComesBackInItsNormalForm) {
    Json document = pack(R"({"engine":5})");
    Json rule = plain_rule;
    // The branch differs from its rule in text and is disabled, so the checks below can tell what
    // the rule takes over from it and what stays in the branch.
    rule.set("branches", Json::array({changed(plain_rule, R"({"enabled":false,"sourceText":"a","text":"branch"})")}));
    document.set("rules", Json::array({rule}));
    const Json checked = check_pack_document(document).value();
    const Json& first = checked["rules"][0];
    EXPECT_EQ(first["text"], "branch");  // lists show the first branch
    EXPECT_FALSE(first.contains("id"));
    EXPECT_EQ(first["branches"][0]["enabled"], false);
    EXPECT_EQ(first["branches"][0]["sourceText"], "a");
    EXPECT_FALSE(first["branches"][0].contains("id"));
    // Checking a document in normal form must change nothing, so it can be checked any number of
    // times.
    EXPECT_EQ(check_pack_document(checked).value(), checked);
}

TEST(PackDocument, LeavesOutWhatBelongsToThePlayer) {
    // The session-only rule is dropped as a whole. The other keeps just its name, in which the
    // line break becomes a space, since a single-line pack text with a break would be refused.
    const Json rules = parsed(R"([{"id":"a","name":"two\nlines","enabled":true,"origin":"plaza:a@1","_deckEpoch":1},
                                  {"id":"b","sessionOnly":true}])");
    EXPECT_EQ(export_pack_entries(rules), parsed(R"([{"name":"two lines"}])"));
}

}
