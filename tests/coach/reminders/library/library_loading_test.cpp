/*
 * Checks how stored documents of several versions become a library, and how a library is written
 * back for older versions. The upgrade picks one of the older sources, loading reads one document
 * and repairs what it must, and parse_champion_book works out from a rule's branches which
 * champions it is for. Loading a document that has been repaired and written once must give the
 * same library again, so repairs may not repeat.
 */
#include "coach/reminders/library/library_loading.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/library/rules.hpp"
#include "coach/reminders/rules/reminder_books.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A small second-version document which the tests alter. Its revision 3 and epoch 5 are the
// numbers that later expectations count from.
constexpr std::string_view stored =
    R"({"schemaVersion": "coach_reminder_library_v2", "revision": 3, "executionEpoch": 5, "appliedDeckIds": [],
        "decks": [{"id": "A", "name": "A", "rules": []}], "looseRules": []})";

// With nothing stored, the library gets one empty, applied default deck. The fingerprint is the
// hash of an object naming the three older sources, each null here.
TEST(LibraryLoading, MakesTheFirstLibraryFromWhatWasThere) {
    const auto empty = upgrade_library_v3({});
    ASSERT_TRUE(empty);
    EXPECT_EQ(reminder_library_json(*empty).to_text(),
              R"({"appliedDeckIds":["legacy-default"],"builtinOverrides":[],"conflictChoices":{},"decks":[{"id":)"
              R"("legacy-default","name":"默认方案","rules":[]}],"executionEpoch":0,"favoriteRuleIds":[],)"
              R"("favoriteTemplateIds":[],"legacyFingerprint":")" +
                  json_content_hash(parsed(R"({"custom": null, "v1": null, "v2": null})")) +
                  R"(","looseRules":[],"revision":0,"schemaVersion":"coach_reminder_library_v3"})");

    const Json rules = Json::array({stored_rule()}), document = parsed(stored);
    // Custom rules alone become the first deck's rules, provided they are a list.
    EXPECT_EQ(upgrade_library_v3({.custom_rules = rules}).value().decks[0].rules, rules);
    EXPECT_EQ(outcome(upgrade_library_v3({.custom_rules = Json::object()})), "invalid_rules");

    const Json older = changed(document, R"({"schemaVersion": "coach_reminder_library_v1", "appliedDeckId": "A",
                                             "decks": [{"id": "A", "name": "Old", "rules": []}]})");
    // The newest source wins: v2 before v1, and v1 before the custom rules. The decks are named
    // "A" and "Old" so that the name tells which document was read, and the rules of the source
    // passed over are not mixed in.
    const auto newer = upgrade_library_v3({.library_v2 = document, .library_v1 = older, .custom_rules = rules});
    ASSERT_TRUE(newer);
    EXPECT_EQ(newer->decks[0].name, "A");
    EXPECT_THAT(newer->decks[0].rules.items(), IsEmpty());
    EXPECT_EQ(upgrade_library_v3({.library_v1 = older, .custom_rules = rules}).value().decks[0].name, "Old");
}

// The first version named a single applied deck where later ones have a list.
TEST(LibraryLoading, ReadsTheFirstVersionsOneDeck) {
    struct Case {
        const char* applied;
        std::optional<std::vector<std::string>> loaded;
    };
    using Ids = std::vector<std::string>;
    // Null means that no deck is applied and gives an empty list. A number, or no such member at
    // all, makes the document invalid.
    const Case cases[] = {{R"("A")", Ids{"A"}}, {"null", Ids{}}, {"7", {}}, {"", {}}};
    for (const Case& c : cases) {
        Json document = changed(parsed(stored), R"({"schemaVersion": "coach_reminder_library_v1"})");
        // The empty string stands for a document without the member.
        if (*c.applied) document.set("appliedDeckId", parsed(c.applied));
        const auto library = load_reminder_library(document);
        EXPECT_EQ(library ? std::optional(library->applied_deck_ids) : std::nullopt, c.loaded) << c.applied;
        EXPECT_EQ(outcome(library), c.loaded ? "" : "invalid_reminder_library") << c.applied;
    }
    EXPECT_EQ(outcome(load_reminder_library("text")), "invalid_reminder_library");
}

// A rule for an urgent jungle call may not have a cooldown. Loading sets it to 0 and, having
// changed the rule, raises revision and epoch by one: 3 becomes 4 and 5 becomes 6.
TEST(LibraryLoading, NeverHoldsBackUrgentCalls) {
    const auto call = [](std::string_view name) {
        Json rule = stored_rule("r1", R"({"origin": "official:jungle-recommended@2", "cooldownSec": 45})");
        rule.set("conditions", Json::array({Json::object(
                                   {{"kind", "jungle_call"}, {"call", name}, {"lane", "any"}, {"objective", "any"}})}));
        Json document = parsed(stored);
        document.set("looseRules", Json::array({rule}));
        return document;
    };
    const auto urgent = load_reminder_library(call("gank"));
    ASSERT_TRUE(urgent) << urgent.error().text();
    EXPECT_EQ(urgent->loose_rules[0]["cooldownSec"], 0);
    EXPECT_EQ(urgent->revision, 4);
    EXPECT_EQ(urgent->execution_epoch, 6);
    EXPECT_EQ(load_reminder_library(reminder_library_json(*urgent)), *urgent) << "once is enough";

    // "gank_almost" is not urgent, so its 45 seconds and the revision stay.
    const auto patient = load_reminder_library(call("gank_almost"));
    ASSERT_TRUE(patient) << patient.error().text();
    EXPECT_EQ(patient->loose_rules[0]["cooldownSec"], 45);
    EXPECT_EQ(patient->revision, 3);

    Json last = call("gank");
    // -1 converts to the highest unsigned value. The repair would have to raise the epoch beyond
    // it, so loading fails instead of wrapping round to 0.
    last.set("executionEpoch", std::uint64_t(-1));
    EXPECT_EQ(outcome(load_reminder_library(last)), "reminder_revision_exhausted");
}

TEST(LibraryLoading, SaysForWhomOlderLessonsAre) {
    // Builds a branch with two roster conditions, one for the player's team and one for the
    // enemy's. Extra members go into the first of them; doubled braces are literal ones to fmt.
    const auto branch = [](std::string_view own, std::string_view enemy, std::string_view more = "") {
        return fmt::format(
            R"({{"id": "b{0}{1}", "text": "T", "enabled": true, "cooldownSec": 30, "op": "and", "sourceSentence": 1,
                "sourceText": "Say {0}", "conditions": [
                {{"kind": "roster", "team": "my", "position": "any", "compare": "gte", "championKey": "{0}"{2}}},
                {{"kind": "roster", "team": "enemy", "position": "any", "compare": "gte", "championKey": "{1}"}}]}})",
            own, enemy, more);
    };
    struct Case {
        std::string branches;
        const char *book, *source;
    };
    // A champion is entered in the book only if all branches agree on it. Ahri against Zed and
    // Ahri against Yasuo leave just Ahri; Ahri and Zed as own champions leave nothing. The same
    // champion on both sides counts only as the player's own. A count of 1 makes no difference,
    // but a minimum level leaves the book empty.
    const Case cases[] = {
        {branch("Ahri", "Zed"), R"({"laneOpponent":"zed","ownChampion":"ahri"})", "Say Ahri"},
        {branch("Ahri", "Zed") + "," + branch("Ahri", "Yasuo"), R"({"ownChampion":"ahri"})", "Say Ahri\nSay Ahri"},
        {branch("Ahri", "Zed") + "," + branch("Zed", "Yasuo"), "{}", "Say Ahri\nSay Zed"},
        {branch("Ahri", "Ahri"), R"({"ownChampion":"ahri"})", "Say Ahri"},
        {branch("Ahri", "Zed", R"(, "count": 1)"), R"({"laneOpponent":"zed","ownChampion":"ahri"})", "Say Ahri"},
        {branch("Ahri", "Zed", R"(, "minLevel": 6)"), "{}", "Say Ahri"},
    };
    for (const Case& c : cases) {
        Json rule = stored_rule();
        rule.set("branches", parsed("[" + c.branches + "]"));
        parse_champion_book(rule);
        const Json& book = rule;
        EXPECT_EQ(book["championBook"].to_text(), c.book) << c.branches;
        // The source texts are joined by line breaks in branch order, and equal ones are repeated.
        EXPECT_EQ(book["teachingCardSource"], c.source) << c.branches;
        EXPECT_EQ(book["teachingOrigin"], "imported");
    }
    // Two rules to be left alone: one whose branch has no conditions to read, and one that already
    // has a book.
    Json plain = stored_rule("r1", R"({"branches": [{"id": "b"}]})"),
         own = stored_rule("r1", R"({"championBook": {}, "teachingCardSource": "T"})");
    for (Json* rule : {&plain, &own}) {
        const Json before = *rule;
        parse_champion_book(*rule);
        EXPECT_EQ(*rule, before);
    }
}

// Writing for the second version works only if the library holds nothing that version cannot
// express. Otherwise no document comes back, rather than one with parts silently dropped.
TEST(LibraryLoading, OlderVersionsGetWhatTheyKnow) {
    const ReminderLibrary library = library_of({deck("A", {stored_rule("r1")})});
    const auto document = library_as_v2_document(library);
    ASSERT_TRUE(document);
    EXPECT_FALSE(document->contains("legacyFingerprint"));
    const auto read = load_reminder_library(*document);
    ASSERT_TRUE(read) << read.error().text();
    EXPECT_EQ(read->decks, library.decks);

    // Changes a copy of the library and tells whether it can still be written for the second
    // version.
    const auto is_known = [&](const std::function<void(ReminderLibrary&)>& change) {
        ReminderLibrary different = library;
        change(different);
        return library_as_v2_document(different).has_value();
    };
    EXPECT_FALSE(is_known([](ReminderLibrary& l) { l.decks.resize(21, deck("B")); }));
    EXPECT_FALSE(is_known([](ReminderLibrary& l) { l.decks[0].champion_key = "Ahri"; }));
    // Even an empty list of branches is too new, as the member itself is unknown there.
    EXPECT_FALSE(is_known([](ReminderLibrary& l) { l.decks[0].rules.item(0).set("branches", Json::array()); }));
    EXPECT_FALSE(is_known([](ReminderLibrary& l) { l.disabled_builtin_teaching_cards = {"c"}; }));
    EXPECT_FALSE(is_known([](ReminderLibrary& l) {
        // Adds 51 rules to the one already there. They get different texts so that they are not
        // the same reminder over and over.
        for (int i = 0; i < 51; ++i)
            l.decks[0].rules.push(stored_rule(fmt::format("x{}", i), fmt::format(R"({{"text": "{}"}})", i)));
    }));
}

}
}
