/*
 * Checks how the decks of a library become the rules that speak in a match. Each test builds a
 * small library from JSON rules, resolves it for a selection of champion, role and density, and
 * compares the ids that come out, in order, or the underscore fields that resolving adds. Rules
 * made without conditions of their own share one moment, so rules from two decks compete for it.
 * The plain merge is checked beside the resolver because it keeps rules that a match leaves out.
 */
#include "coach/reminders/library/effective_rules.hpp"
#include <fmt/format.h>
#include <gtest/gtest.h>
#include "coach/reminders/packs/pack_rules.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

namespace {

constexpr const char* at_five = R"({"kind":"at_time","value":300})";

// "a: first" is the rule a with this text; all belong to packs.
Json pack_rule(std::string_view id, std::string_view text, std::string_view conditions = at_five,
               std::string_view more = "") {
    // The extra text lands directly behind the conditions array, so it has to bring its own
    // leading comma, as in ,"roles":["TOP"].
    return parsed(
        fmt::format(R"({{"id":"{}","text":"{}","origin":"plaza:{}@1","enabled":true,"op":"and","conditions":[{}]{}}})",
                    id, text, id, conditions, more));
}

ReminderLibrary library_of(std::vector<std::vector<Json>> decks) {
    ReminderLibrary library{.execution_epoch = 7};
    for (auto& rules : decks) {
        // The number is taken before the deck is added, so the first deck is d1 and the second d2.
        // Every deck is also applied, in the same order, and that order decides which one wins a
        // moment.
        const std::string id = fmt::format("d{}", library.decks.size() + 1);
        library.applied_deck_ids.push_back(id);
        library.decks.push_back({.id = id, .name = id, .rules = Json(std::move(rules))});
    }
    return library;
}

std::string ids_of(const Json& rules) {
    std::vector<std::string> ids;
    for (const Json& rule : rules.items()) ids.emplace_back(rule["id"].as_text().value());
    return fmt::format("{}", fmt::join(ids, " "));
}

Json in_match(const ReminderLibrary& library, RuleSelection selection = {.density = "standard"}) {
    return resolve_effective_rules(library, selection);
}

}

TEST(EffectiveRules, LetOneDeckSpeakAtAMomentUnlessThePlayerChooses) {
    ReminderLibrary library = library_of({{pack_rule("a", "first")}, {pack_rule("b", "second")}});
    const Json first = in_match(library);
    EXPECT_EQ(ids_of(first), "a");
    EXPECT_EQ(first[0]["_packSuppressed"], parsed(R"([{"ruleId":"b","text":"second"}])"));
    EXPECT_EQ(first[0]["_packDeckId"], "d1");
    EXPECT_EQ(first[0]["_deckEpoch"], 7);
    EXPECT_EQ(first[0]["_builtinOverride"], false);

    // A choice is filed under the signature of the shared condition, not under a rule id. The
    // reference stays tied to that entry, so each assignment below changes what the next call
    // resolves.
    std::string& choice = library.conflict_choices[rule_condition_signature(first[0])];
    choice = "b";
    EXPECT_EQ(ids_of(in_match(library)), "b");
    // Neither rule has this id, so the choice has no effect and the first deck wins again.
    choice = "gone";
    EXPECT_EQ(ids_of(in_match(library)), "a");
    choice = "both";
    const Json both = in_match(library);
    EXPECT_EQ(ids_of(both), "a b");
    EXPECT_EQ(both[0]["_packBoth"], true);
    EXPECT_EQ(both[1]["_packBoth"], true);
    EXPECT_FALSE(both[0].contains("_packSuppressed"));
}

TEST(EffectiveRules, NameTheRulesTheySpeakForOnlyWhereTheMomentIsPlain) {
    const auto suppressed = [](std::string_view conditions) {
        return in_match(library_of({{pack_rule("a", "first", conditions)}, {pack_rule("b", "second", conditions)}}))[0]
            .contains("_packSuppressed");
    };
    // A lone event names the rule it silenced. A second condition beside the event, or a death
    // alone, leaves the field out.
    EXPECT_TRUE(suppressed(R"({"kind":"event","event":"Ace"})"));
    EXPECT_FALSE(suppressed(R"({"kind":"event","event":"Ace"},{"kind":"death"})"));
    EXPECT_FALSE(suppressed(R"({"kind":"death"})"));
}

TEST(EffectiveRules, SayTheSameOnlyOnce) {
    // Here b repeats a inside d1, and c repeats it from d2. A match hears the text once, and
    // nothing is reported as suppressed because no other wording was lost.
    const ReminderLibrary library =
        library_of({{pack_rule("a", "same"), pack_rule("b", "same")}, {pack_rule("c", "same")}});
    const Json rules = in_match(library);
    EXPECT_EQ(ids_of(rules), "a");
    EXPECT_FALSE(rules[0].contains("_packSuppressed"));
    EXPECT_EQ(ids_of(merge_applied_rules(library)), "a b");  // what a deck itself repeats stays in lists

    const auto for_role = [](const char* id, const char* role) {
        return pack_rule(id, "same", at_five, fmt::format(R"(,"roles":["{}"])", role));
    };
    // Equal text and moment are no repetition when the roles differ, so both rules stay.
    EXPECT_EQ(ids_of(in_match(library_of({{for_role("a", "TOP")}, {for_role("b", "MID")}}))), "a b");
}

TEST(EffectiveRules, KeepThePlayersOwnRulesWhateverPacksSay) {
    Json own = pack_rule("mine", "own words");
    // The origin is what marks a rule as a pack's. Without it the rule doesn't compete, even at
    // the same moment as a.
    own.erase("origin");
    EXPECT_EQ(ids_of(in_match(library_of({{pack_rule("a", "first")}, {own}}))), "a mine");
}

TEST(EffectiveRules, AreThoseOfTheMatch) {
    const auto rule = [](const char* id, std::string_view more) {
        // The first letter of the id sets the interval, so that no two rules share a condition and
        // compete: a is 97 and gives 127, z is 122 and gives 152.
        return pack_rule(id, id, fmt::format(R"({{"kind":"interval","value":{}}})", 30 + id[0]), more);
    };
    Json off = rule("o", "");
    off.set("enabled", false);
    const ReminderLibrary library =
        library_of({{rule("a", R"(,"matchScope":{"ownChampion":"Ahri"})"),
                     rule("z", R"(,"matchScope":{"ownChampion":"Zed"})"), rule("t", R"(,"roles":["TOP"])"),
                     rule("d", R"(,"tier":"detailed")"), rule("i", R"(,"teachingOrigin":"imported")"), off}});
    // With no champion or role given, rules bound to one stay in. The detailed, the imported and
    // the disabled rule drop out.
    EXPECT_EQ(ids_of(in_match(library)), "a z t");
    EXPECT_EQ(ids_of(in_match(library, {.champion = "Ahri", .density = "detailed"})), "a t d");
    EXPECT_EQ(ids_of(in_match(library, {.role = "MID", .density = "quiet"})), "a z");
    // BOTTOM leaves the TOP rule in, whereas MID above removes it.
    EXPECT_EQ(ids_of(in_match(library, {.role = "BOTTOM", .density = "quiet"})), "a z t");
    EXPECT_EQ(ids_of(merge_applied_rules(library)), "a z t d i o");
    // Merging leaves a rule as it was stored, with no underscore fields added.
    EXPECT_EQ(merge_applied_rules(library)[0], library.decks[0].rules[0]);
}

TEST(EffectiveRules, HaveOneRuleForEachBranch) {
    Json rule = pack_rule("rule1", "whole");
    rule.set("branches", parsed(R"([{"id":"a","enabled":true,"conditions":[]},{"id":"b","enabled":false}])"));
    ReminderLibrary library = library_of({{rule}});
    // The id is spelled out instead of computed, so a change in how branch ids are derived fails
    // here. Stored overrides refer to rules by such ids and would otherwise lose their target.
    const std::string branch = "branch-b6136cc63d3cb35ce41a5b05ec8e65a0279ad9ad9480b914f8accd1cf8f3455d";
    library.builtin_overrides = {branch};
    const Json rules = in_match(library);
    EXPECT_EQ(ids_of(rules), branch);
    EXPECT_EQ(rules[0]["_builtinOverride"], true);
}

}
