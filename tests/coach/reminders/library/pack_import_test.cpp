/*
 * Checks how packs come into a library and are renewed there. A pack arrives as a code or an item
 * and becomes a deck whose rules get new ids, so an update has to carry the player's switches,
 * favorites and other choices over from the old ids to the new ones. What happens to a pack that
 * is already there depends on its source: a creator's replaces its earlier deck, while another
 * player's is put beside it unless an update is asked for. Refused imports and previews must leave
 * the library as it was.
 */
#include "coach/reminders/library/pack_import.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/conflict_list.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/pack_export.hpp"
#include "coach/reminders/library/rules.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A rule of a pack that speaks at this second
Json entry(const char* name, const char* text, int second) {
    Json rule =
        stored_rule("", fmt::format(R"({{"id": null, "enabled": null, "name": "{}", "text": "{}"}})", name, text));
    // The second at which a rule speaks is its trigger, so two entries with the same second can be
    // in conflict.
    rule.member("conditions").item(0).set("value", second);
    return rule;
}

Json pack(std::string_view source, Json::Items rules) {
    Json item = parsed(R"({"fmt": "tarnivel_plaza_item_v1", "kind": "reminder_pack", "engine": 1, "locale": "en-US",
        "name": "Pack", "description": "", "scope": {"championKeys": [], "positions": []}, "builtins": []})");
    item.set("rules", std::move(rules));
    if (!source.empty()) item.set("source", parsed(source));
    return item;
}
// A pack from another player: its source has an entry and a revision but no kind.
Json plaza(int revision, Json::Items rules) {
    return pack(fmt::format(R"({{"entryId": "e1", "revision": {}}})", revision), std::move(rules));
}
// A pack from a creator, marked by kind and packId in its source. These two make the import treat
// it differently.
Json creators(int revision, Json::Items rules) {
    return pack(
        fmt::format(R"({{"kind": "creator_pack", "packId": "coach", "entryId": "e1", "revision": {}}})", revision),
        std::move(rules));
}

// Puts the item among the other members of a request, such as autoApply or deckId.
Json request(Json item, std::string_view more = "{}") {
    Json made = parsed(more);
    made.set("item", std::move(item));
    return made;
}

// The texts of a deck's rules in order, with "off: " before those that are switched off.
std::vector<std::string> texts(const Deck& deck) {
    std::vector<std::string> all;
    for (const Json& rule : deck.rules.items())
        all.push_back(fmt::format("{}{}", rule["enabled"].as_bool() == true ? "" : "off: ", text_of(rule["text"])));
    return all;
}
// Returns a copy, so that an id noted before an update can be compared after the rules have been
// replaced.
std::string id_of(const Deck& deck, std::size_t rule) { return std::string(text_of(deck.rules[rule]["id"])); }

TEST(PackImport, TakesOverWhatAnotherPlayerPassesOn) {
    const ReminderLibrary his = library_of({deck("A", {stored_rule("r1")})});
    const Json shared = export_pack(his, parsed(R"({"deckId": "A"})")).value();
    ReminderLibrary mine = library_of({});
    std::string code(text_of(shared["code"]));
    const std::string id = import_pack(mine, Json::object({{"code", code}})).value();
    ASSERT_EQ(mine.decks.size(), 1);
    EXPECT_EQ(mine.decks[0].id, id);
    EXPECT_THAT(texts(mine.decks[0]), ElementsAre("Ward now."));
    // The rule gets an id of its own here, so it cannot clash with the id it had in the other
    // library.
    EXPECT_NE(id_of(mine.decks[0], 0), "r1");
    // Without autoApply the deck is only added, so the epoch stays at 0.
    EXPECT_THAT(mine.applied_deck_ids, IsEmpty());
    EXPECT_EQ(mine.execution_epoch, 0);

    const ReminderLibrary before = mine;
    // Changes one character in the middle of the code. An A becomes a B so that the code really
    // differs, and the import must then refuse it and add nothing.
    char& letter = code[code.size() / 2];
    letter = letter == 'A' ? 'B' : 'A';
    EXPECT_FALSE(import_pack(mine, Json::object({{"code", code}})));
    EXPECT_EQ(mine, before);
}

TEST(PackUpdate, KeepsWhatThePlayerHasMadeOfThePack) {
    ReminderLibrary library = library_of({});
    const std::string id =
        import_pack(library, request(plaza(1, {entry("A", "Ward.", 100), entry("B", "Push.", 200)}))).value();
    // The player's changes to the pack: the first rule is switched off and one of his own is added
    // at the end.
    Deck& installed = library.decks[0];
    installed.rules.item(0).set("enabled", false);
    installed.rules.push(stored_rule("own", R"({"text": "My own."})"));
    // The ids are noted before the update, as the renewed rules get others.
    const std::string old_a = id_of(installed, 0), old_b = id_of(installed, 1);
    installed.mastered_rule_ids = {old_a};
    library.favorite_rule_ids = {old_b, "own"};
    library.builtin_overrides = {old_b};
    library.conflict_choices = {{std::string(64, 'a'), old_b}};

    // Revision 2 rewords B but leaves its name and second, and its choices are still carried over.
    const Json second = plaza(2, {entry("A", "Ward.", 100), entry("B", "Push the wave.", 200)});
    const Json update = request(second, fmt::format(R"({{"deckId": "{}"}})", id));
    ASSERT_EQ(outcome(update_pack(library, update)), "");
    const Deck& renewed = library.decks[0];
    // The pack's rules come first, with A still switched off, and the player's own rule follows
    // them.
    EXPECT_THAT(texts(renewed), ElementsAre("off: Ward.", "Push the wave.", "My own."));
    const std::string new_a = id_of(renewed, 0), new_b = id_of(renewed, 1);
    EXPECT_NE(new_b, old_b);
    EXPECT_THAT(renewed.mastered_rule_ids, ElementsAre(new_a));
    EXPECT_THAT(library.favorite_rule_ids, ElementsAre(new_b, "own"));
    EXPECT_THAT(library.builtin_overrides, ElementsAre(new_b));
    // The conflict's key stays; only the rule chosen in it is replaced by its new id.
    EXPECT_EQ(library.conflict_choices.begin()->second, new_b);

    const ReminderLibrary before = library;
    // The deck is at revision 2 by now, so the same update is not newer and changes nothing.
    EXPECT_EQ(outcome(update_pack(library, update)), "pack_update_not_newer");
    EXPECT_EQ(library, before);
}

TEST(PackUpdate, CarriesChoicesAboutSingleBranches) {
    // A creator's rule with two branches, at 100 and 200 seconds, so that they differ in trigger
    // though both have the same text. Branches have no name, hence the erase.
    const auto branched = [](int revision, const char* text) {
        Json rule = entry("A", text, 100), branches = Json::array();
        for (const int second : {100, 200}) branches.push(entry("", text, second)).set("enabled", true);
        for (Json& branch : branches.items()) branch.erase("name");
        rule.set("branches", std::move(branches));
        Json item = creators(revision, {std::move(rule)});
        item.set("engine", 10);
        return item;
    };
    ReminderLibrary library = library_of({});
    const Json first = branched(1, "Ward."), second = branched(2, "Ward now.");
    const auto id = import_pack(library, request(first, R"({"autoApply": true})"));
    ASSERT_TRUE(id) << id.error().text();
    // Only the second branch is switched off. After the next revision, which has other words, that
    // switch must be on the same branch and not on both or neither.
    library.decks[0].rules.item(0).member("branches").item(1).set("enabled", false);
    ASSERT_EQ(import_pack(library, request(second)).value(), *id);
    const Json rule = std::as_const(library).decks[0].rules[0];
    EXPECT_EQ(rule["branches"][0]["enabled"], true);
    EXPECT_EQ(rule["branches"][1]["enabled"], false);
    // While branches are paused, a pack that contains them is refused.
    EXPECT_EQ(outcome(import_creator_pack(library, Json::object({{"packId", "coach"}, {"items", Json::array({first})}}),
                                          Branches::paused)),
              "multi_reminder_paused");
}

TEST(PackImport, ACreatorsPackTakesThePlaceOfItsEarlierRevision) {
    ReminderLibrary library = library_of({});
    const std::string id =
        import_pack(library, request(creators(2, {entry("A", "Ward.", 100)}), R"({"autoApply": true})")).value();
    // With autoApply the new deck is applied at once, which raises the epoch from 0 to 1.
    EXPECT_THAT(library.applied_deck_ids, ElementsAre(id));
    EXPECT_EQ(library.execution_epoch, 1);
    const ReminderLibrary before = library;
    EXPECT_EQ(import_pack(library, request(creators(2, {entry("A", "Ward.", 100)}))).value(), id);
    EXPECT_EQ(library, before) << "nothing new";
    // Unlike an update, a creator's import also takes an older revision: 1 replaces 2 in the same
    // deck.
    EXPECT_EQ(import_pack(library, request(creators(1, {entry("A", "Older.", 100)}))).value(), id);
    EXPECT_THAT(texts(library.decks[0]), ElementsAre("Older."));

    // The same pack from another player is imported twice and gives two more decks, 3 in all. Even
    // with autoApply it is not applied; only the creator's deck is.
    import_pack(library, request(plaza(1, {entry("A", "Ward.", 100)}), R"({"autoApply": true})")).value();
    import_pack(library, request(plaza(1, {entry("A", "Ward.", 100)}))).value();
    EXPECT_EQ(library.decks.size(), 3) << "others come beside it";
    EXPECT_THAT(library.applied_deck_ids, ElementsAre(id));
}

TEST(PackImport, TakesSeveralPacksOfACreatorOrNone) {
    const Json item = creators(1, {entry("A", "Ward.", 100)});
    struct Case {
        const char *name, *pack_id;
        Json::Items items;
        const char* outcome;
    };
    // From one up to a limited number of packs may come at once; none and nine are refused. They
    // must be different entries, and all must come from the creator named in the request.
    const Case cases[] = {
        {"one", "coach", {item}, ""},
        {"none", "coach", {}, "invalid_pack"},
        {"too many", "coach", Json::Items(9, item), "invalid_pack"},
        {"the same twice", "coach", {item, item}, "invalid_pack_source"},
        {"another creator's", "other", {item}, "invalid_pack_source"},
        {"nobody's", "coach", {plaza(1, {})}, "invalid_pack_source"},
    };
    for (const Case& c : cases) {
        ReminderLibrary library = library_of({});
        const Json wanted = Json::object({{"packId", c.pack_id}, {"items", c.items}});
        EXPECT_EQ(outcome(import_creator_pack(library, wanted, Branches::allowed)), c.outcome) << c.name;
        // Decks are there exactly when there was no error, so a refused request has not added part
        // of its packs.
        EXPECT_EQ(library.decks.empty(), *c.outcome != '\0') << c.name;
    }
}

TEST(PackPreview, ShowsWhatThePackWouldBring) {
    ReminderLibrary library = library_of({});
    const std::string id = import_pack(library, request(plaza(1, {entry("A", "Ward.", 300)}))).value();
    const ReminderLibrary before = library;
    // Both rules speak at second 300 but say different things, which is a conflict of kind
    // "trigger".
    const Json asked = request(plaza(2, {entry("A", "Buy boots.", 300)}), fmt::format(R"({{"deckIds": ["{}"]}})", id));
    const Json found = find_deck_conflicts(library, asked, {}).value();
    ASSERT_EQ(found["conflicts"].size(), 1);
    EXPECT_EQ(found["conflicts"][0]["kind"], "trigger");
    EXPECT_EQ(found["conflicts"][0]["otherDeckId"], id);
    EXPECT_EQ(found["preview"]["pack"]["name"], "Pack");
    // The pack is revision 2 of the entry already installed, so the preview names that deck as the
    // one to update and none to replace.
    EXPECT_EQ(found["preview"]["updatesDeckId"], id);
    EXPECT_EQ(found["preview"]["replacesDeckId"], Json());
    EXPECT_EQ(library, before);
    // An item that is no object, given along with a code, is refused.
    EXPECT_EQ(outcome(find_deck_conflicts(library, parsed(R"({"item": true, "code": "TVR1.x"})"), {})),
              "invalid_pack_code");
}

}
}
