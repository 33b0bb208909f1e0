/*
 * Covers a rule's way from stored JSON to what a match can use. Most tests change one member of a
 * valid stored rule and compare the error code of validate_reminder_rules, where an empty string
 * means accepted. The others call the steps behind it directly: turning condition logic into
 * clauses, expanding branches into rules, and choosing rules and cooldowns by density. Some faults
 * have codes of their own, so the exact text matters and not just the refusal.
 */
#include "coach/reminders/rules/rule_check.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/rules/condition_logic.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_density.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Without changes this is a rule that passes, as the first good case below shows, so a fault found
// later comes from the changes given.
Json rule(std::string_view changes = "{}") { return stored_rule("r1", changes); }
std::string fault(const Json& rules) {
    const auto checked = validate_reminder_rules(rules);
    return checked ? "" : checked.error().text();
}
std::string fault_of(std::string_view changes) { return fault(Json::array({rule(changes)})); }

TEST(RuleCheck, AcceptsWhatSaysSomethingAndRefusesTheRest) {
    EXPECT_EQ(fault(Json::array()), "");
    EXPECT_EQ(fault(Json::object()), "invalid_reminders");
    EXPECT_EQ(fault(Json::array({rule(), rule()})), "invalid_reminder") << "the same id twice";
    // Cooldown 3600 and delay 600 are accepted as they stand. Empty text is fine for a rule that
    // doesn't speak and has a sound.
    for (const char* good : {
             R"({})",
             R"({"speak": false, "text": "", "sound": "ding"})",
             R"({"cooldownSec": 3600, "delaySec": 600})",
             R"({"light": {"color": "red"}, "roles": ["TOP"]})",
             R"({"matchScope": {"ownChampion": "Ahri", "laneOpponent": "zed"}})",
             R"({"capsule": {"show": "label", "label": "ward", "seconds": 3}})",
             R"({"valueSources": [{"name": "value1", "metric": "cs", "my": [{"position": "any", "weight": 1}],
                 "enemy": [{"position": "any", "weight": 1}]}]})",
         })
        EXPECT_EQ(fault_of(good), "") << good;
    // Some of these differ from a good case by one thing: the lane opponent without an own
    // champion, the red light with a holdSec, or the empty text without a sound. The cooldown of
    // null shows that null doesn't pass for a missing member.
    for (const char* bad : {
             R"({"id": "a b"})",
             R"({"text": " "})",
             R"({"speak": false, "text": ""})",
             R"({"cooldownSec": 3600.5})",
             R"({"cooldownSec": null})",
             R"({"delaySec": 5.5})",
             R"({"light": {"color": "red", "holdSec": 2}})",
             R"({"light": {"color": "blue"}})",
             R"({"roles": []})",
             R"({"roles": ["TOP", "TOP"]})",
             R"({"matchScope": {"laneOpponent": "zed"}})",
             R"({"capsule": {"show": "label", "follow": "respawn", "seconds": 3}})",
             R"({"topic": "Upper"})",
             R"({"op": "xor"})",
         })
        EXPECT_EQ(fault_of(bad), "invalid_reminder") << bad;
    // An empty list and a list with a faulty entry have different codes, plural and singular.
    EXPECT_EQ(fault_of(R"({"conditions": []})"), "invalid_conditions");
    EXPECT_EQ(fault_of(R"({"conditions": [{}]})"), "invalid_condition");
    // With the blanks at both ends this text has 202 characters and still passes, so the limit of
    // 200 applies after trimming. The doubled braces are fmt's way to write a single one.
    EXPECT_EQ(fault_of(fmt::format(R"({{"text": " {} "}})", std::string(200, 'a'))), "");
    EXPECT_EQ(fault_of(fmt::format(R"({{"text": "{}"}})", std::string(201, 'a'))), "invalid_reminder");
}

TEST(ConditionLogic, BecomesClauses) {
    // The numbers 1, 2 and 3 merely stand for three conditions, because the logic refers to
    // conditions by index and doesn't look into them here.
    auto clauses = [](std::string_view op, std::string_view logic) {
        return check_condition_logic(
            parsed(fmt::format(R"({{"op": "{}", "conditions": [1, 2, 3], "conditionLogic": {}}})", op, logic)));
    };
    constexpr std::string_view tree = R"({"op": "and", "items": [0, {"op": "or", "items": [1, 2]}]})";
    // Each clause is a bit mask in which bit i stands for condition i, and one clause holding is
    // enough. Condition 0 with 1 or 2 becomes 0b011 and 0b101, which is 3 and 5. The first star
    // opens the result, the second the optional within.
    EXPECT_THAT(**clauses("and", tree), ElementsAre(3, 5));
    EXPECT_FALSE(clauses("or", tree)) << "the rule says otherwise";
    // Every condition has to be used exactly once: the first tree leaves out 2, and the second
    // also repeats 1. An unknown member or a bare index as the root is refused as well.
    for (const char* bad : {R"({"op": "and", "items": [0, 1]})", R"({"op": "and", "items": [0, 1, 1]})",
                            R"({"op": "and", "items": [0]})", R"({"op": "and", "items": [0, 1, 2], "x": 1})", "0"})
        EXPECT_FALSE(clauses("and", bad)) << bad;
    // A rule without logic is a success that holds no clauses, so callers have to tell it from a
    // refusal.
    EXPECT_EQ(*check_condition_logic(rule()), std::nullopt);
}

TEST(RuleBranches, AreRulesOfTheirOwn) {
    // The literal pins the derivation: any change to how the id is made from rule and branch gives
    // existing branches new ids, and this fails.
    EXPECT_EQ(derived_branch_id("rule1", "a"),
              "branch-b6136cc63d3cb35ce41a5b05ec8e65a0279ad9ad9480b914f8accd1cf8f3455d");
    Json with_branches = rule(R"({"matchScope": {"ownChampion": "Ahri"}})");
    // One branch is for the teaching panel and one is disabled, so of the three just "a" becomes a
    // rule. It takes matchScope from the parent.
    with_branches.set("branches", Json::array({rule(R"({"id": "a", "text": "One"})"),
                                               rule(R"({"id": "b", "teachingPanelOnly": true})"),
                                               rule(R"({"id": "c", "enabled": false})")}));
    EXPECT_EQ(fault(Json::array({with_branches})), "");
    const auto expanded = expand_rule_branches(with_branches);
    ASSERT_EQ(expanded.size(), 1u);
    EXPECT_EQ(expanded[0]["_logicalRuleId"], Json("r1"));
    EXPECT_EQ(expanded[0]["matchScope"], std::as_const(with_branches)["matchScope"]);
    // Changes the rule in place, so it has to come after the expansion above has been checked.
    hoist_first_branch_fields(with_branches);
    EXPECT_EQ(std::as_const(with_branches)["text"], Json("One"));

    EXPECT_EQ(fault_of(R"({"unsupportedBranches": []})"), "invalid_reminder_branches");
    // Wraps the changed rule as the sole branch of a parent that is valid by itself. What a branch
    // may not have gives invalid_reminder_branches, while a fault that any rule could have, such
    // as empty text, keeps its ordinary code.
    auto branch_fault = [&](std::string_view changes) {
        Json parent = rule();
        parent.set("branches", Json::array({rule(changes)}));
        return fault(Json::array({parent}));
    };
    EXPECT_EQ(branch_fault(R"({"_logicalRuleId": "x"})"), "invalid_reminder_branches");
    EXPECT_EQ(branch_fault(R"({"sessionOnly": true})"), "invalid_reminder_branches");
    EXPECT_EQ(branch_fault(R"({"text": ""})"), "invalid_reminder");
    EXPECT_EQ(branch_fault(R"({"roles": ["TOP"], "conditions": [
        {"kind": "jungle_call", "call": "gank", "lane": "any", "objective": "any"}]})"),
              "invalid_reminder_branches")
        << "for the jungler alone";
}

TEST(RuleDensity, ChoosesRulesAndCooldowns) {
    // At "quiet" the standard rule and the disabled one are dropped. The one left gets the 300
    // seconds of its density in place of 60, and the epoch 7 is stamped on it.
    Json rules = Json::array({rule(R"({"cooldownSec": 60, "tier": "quiet", "cooldownByDensity": {"quiet": 300}})"),
                              rule(R"({"tier": "standard"})"), rule(R"({"enabled": false})")});
    apply_density_cooldowns(rules, "quiet", 7);
    ASSERT_EQ(rules.size(), 1u);
    EXPECT_EQ(std::as_const(rules).items()[0]["cooldownSec"], Json(300));
    EXPECT_EQ(std::as_const(rules).items()[0]["_densityEpoch"], Json(7));
    // An unknown tier is refused rather than treated as the lowest or highest.
    EXPECT_FALSE(rule_tier_allowed(rule(R"({"tier": "loud"})"), "detailed"));
    EXPECT_EQ(fault_of(R"({"cooldownByDensity": {"quiet": 600}})"), "invalid_reminder") << "without a tier";
    EXPECT_THAT(fault_of(R"({"origin": "official:jungle-recommended@1", "conditions": [
        {"kind": "jungle_call", "call": "gank", "lane": "any", "objective": "any"}]})"),
                HasSubstr("official_urgent_no_limit"));
}

}
}
