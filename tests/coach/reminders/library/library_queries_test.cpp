/*
 * Checks the questions asked of a library without changing it: which decks serve a champion, where
 * a rule is, whether it takes part, which creator it comes from, and whether two lists are the
 * same. Small libraries are built in memory, and the expected answers show which source wins when
 * several apply. The checks of deck names and of a pack's champion are here too, though they need
 * no library.
 */
#include "coach/reminders/library/library_queries.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/library/rules.hpp"
#include "coach/reminders/rules/rule_branches.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

// For Ahri the applied deck C comes first, then her deck A although it is not applied, then the
// applied deck B for everyone: "CAB". Zed's deck D is left out, and the applied id "gone" has no
// deck and is passed over.
TEST(LibraryQueries, ChampionsDecksComeBeforeThoseForAll) {
    ReminderLibrary library = library_of({deck("A"), deck("B"), deck("C"), deck("D")});
    library.decks[0].champion_key = library.decks[2].champion_key = "Ahri";
    library.decks[3].champion_key = "Zed";
    library.applied_deck_ids = {"B", "C", "gone"};
    const auto decks_for = [&](DeckId champion) {
        std::string ids;
        for (const Deck* found : find_deck_for_champion(library, champion)) ids += found->id;
        return ids;
    };
    // Champion names are compared without regard to case, here and in the list of disabled books.
    EXPECT_EQ(decks_for("ahri"), "CAB");
    // Without a matching champion the applied decks remain, in the order in which they were
    // applied.
    EXPECT_EQ(decks_for("nobody"), "BC");
    EXPECT_EQ(decks_for({}), "BC");
    // Switching off Ahri's book takes away both of her decks, even C, which is applied.
    library.disabled_champion_books = {"ahri"};
    EXPECT_EQ(decks_for("Ahri"), "B");
}

TEST(LibraryQueries, FindRulesInDecksAndOutsideOfThem) {
    ReminderLibrary library = library_of({deck("A", {stored_rule("r1")})});
    // The rule with a number for an id counts towards the list's size of 3 but is not among the
    // ids, which have to be text. r1 is in the deck and outside of it, yet is listed once.
    library.loose_rules = Json::array({stored_rule("r1"), stored_rule("l"), Json::object({{"id", 1}})});
    EXPECT_EQ(find_library_deck(library, "A").value().size(), 1);
    EXPECT_EQ(find_library_deck(library, {}).value().size(), 3);
    EXPECT_EQ(outcome(find_library_deck(library, "B")), "reminder_deck_missing");
    EXPECT_THAT(library_rule_ids(library), ElementsAre("l", "r1"));
    EXPECT_FALSE(library_uses_condition_logic(library));
    // The search goes into branches, and an empty conditionLogic is enough: its presence counts,
    // not its content.
    library.loose_rules.push(parsed(R"({"branches": [{"conditionLogic": []}]})"));
    EXPECT_TRUE(library_uses_condition_logic(library));
}

TEST(LibraryQueries, LessonsTakePartWithTheirDeckOrByThemselves) {
    struct Case {
        const char *applied, *champion, *rule;
        bool is_loose, takes_part;
    };
    // A rule in a deck takes part if the deck is applied, if the deck belongs to a champion, or if
    // the rule is marked bookIndependent. A loose rule needs none of these. Switched off, a rule
    // stays out even when all three hold, as in the last case.
    const Case cases[] = {
        {"", "", R"({"enabled": true})", false, false},
        {"", "", R"({"enabled": true, "bookIndependent": true})", false, true},
        {"", "", R"({"enabled": true})", true, true},
        {"A", "", R"({"enabled": true})", false, true},
        {"", "Ahri", R"({"enabled": true})", false, true},
        {"A", "Ahri", R"({"enabled": false, "bookIndependent": true})", false, false},
    };
    for (const Case& c : cases) {
        ReminderLibrary library = library_of({deck("A")});
        // With an empty name the list holds an id that fits no deck, so A does not count as
        // applied.
        library.applied_deck_ids = {c.applied};
        if (*c.champion) library.decks[0].champion_key = c.champion;
        // A null deck marks the rule as a loose one.
        EXPECT_EQ(book_rule_enabled(library, c.is_loose ? nullptr : &library.decks[0], parsed(c.rule)), c.takes_part)
            << c.applied << c.champion << c.rule;
    }
}

// A rule is traced to its creator's pack by its id or logicalRuleId. A reference by ruleId may
// also name a branch, by its own id or by the one derived from rule and branch.
TEST(LibraryQueries, ACreatorsRuleIsKnownByEachOfItsIds) {
    Json rule = stored_rule("r1");
    rule.set("branches", Json::array({Json::object({{"id", "b"}})}));
    ReminderLibrary library = library_of({deck("plain", {stored_rule("r0")}), deck("A", {rule})});
    library.decks[1].source = parsed(R"({"kind": "creator_pack", "packId": "some_pack"})");
    const auto pack = std::optional<std::string>("some_pack");
    EXPECT_EQ(creator_pack_of_rule(library, parsed(R"({"id": "r1"})")), pack);
    EXPECT_EQ(creator_pack_of_rule(library, parsed(R"({"id": "x", "logicalRuleId": "r1"})")), pack);
    EXPECT_EQ(creator_pack_of_rule_ref(library, parsed(R"({"ruleId": "b"})")), pack);
    EXPECT_EQ(creator_pack_of_rule_ref(library, Json::object({{"ruleId", derived_branch_id("r1", "b")}})), pack);
    // None of these leads to a pack: r0 is in a deck without a source, an empty id matches
    // nothing, and a reference must use ruleId.
    for (const char* other : {R"({"ruleId": "r0"})", R"({"ruleId": ""})", R"({"logicalRuleId": "b"})"})
        EXPECT_EQ(creator_pack_of_rule_ref(library, parsed(other)), std::nullopt) << other;
    // A pack id with capitals and a space is not accepted, so no pack is named, yet the deck still
    // counts as a creator's.
    library.decks[1].source = parsed(R"({"kind": "creator_pack", "packId": "Some Pack"})");
    EXPECT_EQ(creator_pack_of_rule(library, rule), std::nullopt);
    EXPECT_TRUE(library_deck_is_creator_pack(library, "A"));
}

// Switches are ignored in rules and in their branches, while words and the order of rules count.
TEST(LibraryQueries, RuleListsAreTheSameWhateverIsSwitchedOn) {
    const Json rule = stored_rule("r1", R"({"branches": [{"id": "b", "enabled": true, "text": "B"}]})");
    const auto same = [&](std::string_view changes) {
        return same_rule_lists(Json::array({rule, stored_rule("r2")}),
                               Json::array({changed(rule, changes), stored_rule("r2")}));
    };
    EXPECT_TRUE(same(R"({"enabled": false, "bookIndependent": true})"));
    EXPECT_TRUE(same(R"({"branches": [{"id": "b", "enabled": false, "text": "B"}]})"));
    EXPECT_FALSE(same(R"({"branches": [{"id": "b", "enabled": false, "text": "C"}]})"));
    EXPECT_FALSE(same(R"({"text": "Other"})"));
    EXPECT_FALSE(same_rule_lists(Json::array({rule, stored_rule("r2")}), Json::array({stored_rule("r2"), rule})));
    // Null is not a list, so two nulls are not the same list either.
    EXPECT_FALSE(same_rule_lists({}, {}));
}

TEST(LibraryQueries, ADecksNameHasEightyCharacters) {
    std::string eighty;
    // The limit counts characters, not bytes: this name has 80 characters but 240 bytes in UTF-8.
    for (int i = 0; i < 80; ++i) eighty += "案";
    EXPECT_EQ(validate_deck_name("  My deck "), "My deck");
    EXPECT_TRUE(validate_deck_name(eighty));
    // One character too many, nothing but spaces, and a value that is not text.
    for (const Json& bad : {Json(eighty + "a"), Json("  "), Json(7)})
        EXPECT_EQ(outcome(validate_deck_name(bad)), "invalid_reminder_deck_name");
}

TEST(LibraryQueries, APackIsForTheOnlyChampionItNames) {
    const auto own = [](std::string_view champion, std::string_view more = "") {
        return fmt::format(R"({{"conditions": [{{"kind": "roster", "team": "my", "championKey": "{}"}}]{}}})", champion,
                           more);
    };
    struct Case {
        const char* scope;
        std::string rules;
        std::optional<std::string_view> champion;
    };
    // A scope that names anything decides alone: Zed wins over rules about Ahri, and two names or
    // an unreadable one give no champion. Only an empty scope lets the rules decide, and they must
    // agree, apart from case. conditionLogic makes a rule's champion uncertain, so none is given.
    // Conditions inside branches count as well.
    const Case cases[] = {
        {R"(["zed"])", own("ahri"), "Zed"},
        {R"(["Zed", "Ahri"])", own("ahri"), {}},
        {R"([7])", own("ahri"), {}},
        {R"([])", own("ahri"), "Ahri"},
        {R"([])", own("ahri") + "," + own("Ahri"), "Ahri"},
        {R"([])", own("ahri") + "," + own("zed"), {}},
        {R"([])", own("ahri", R"(, "conditionLogic": [])"), {}},
        {R"([])", fmt::format(R"({{"branches": [{}]}})", own("ahri")), "Ahri"},
    };
    for (const Case& c : cases) {
        const Json entry = parsed(fmt::format(R"({{"scope": {{"championKeys": {}}}}})", c.scope)),
                   rules = parsed("[" + c.rules + "]");
        EXPECT_EQ(pack_scope_champion(entry, rules, PackChampion::of_scope_or_rules), c.champion) << c.scope << c.rules;
    }
    // With of_scope the rules are not consulted, even though they name Ahri clearly.
    const Json rules = parsed("[" + own("ahri") + "]");
    EXPECT_EQ(pack_scope_champion({}, rules, PackChampion::of_scope), std::nullopt);
}

}
}
