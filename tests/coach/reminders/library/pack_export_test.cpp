/*
 * Checks how a deck becomes a pack that can be passed on. An export takes a deck id and what the
 * player says about the pack, fills the gaps from the deck, tidies names and texts, and gives the
 * pack together with a code that decodes to the same item. Decks from a creator are refused.
 */
#include "coach/reminders/library/pack_export.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/library/rules.hpp"
#include "coach/reminders/packs/share_codes.hpp"

namespace tarnivel::coach {

namespace {

// Exports deck A and returns the item, or the error's text in its place, so that a test can
// compare either with one expression.
Json exported(const ReminderLibrary& library, std::string_view metadata = "{}") {
    const auto pack =
        export_pack(library, Json::object({{"deckId", "A"}, {"metadata", parsed(metadata)}, {"privateSync", true}}));
    return pack ? (*pack)["item"] : Json(pack.error().text());
}

}

TEST(PackExport, GivesACodeThatCarriesTheDeck) {
    const ReminderLibrary library = library_of({deck("A", {stored_rule("r1")})});
    // privateSync counts only as a true boolean. The text "true" does not, so this export still
    // has a code, while the helper's exports have none.
    const Json pack = export_pack(library, parsed(R"({"deckId": "A", "privateSync": "true"})")).value();
    EXPECT_EQ(decode_pack_code(Json::object({{"code", pack["code"]}})).value(), pack["item"]);
    EXPECT_EQ(pack["item"]["name"], Json("A"));
    EXPECT_EQ(pack["item"]["rules"].size(), 1u);
    EXPECT_EQ(pack["item"]["scope"], parsed(R"({"championKeys": [], "positions": []})"));
    EXPECT_FALSE(pack["item"].find("source"));
    EXPECT_FALSE(exported(library).find("code"));
}

// The default deck's stored name is replaced by the one in the language asked for.
TEST(PackExport, NamesTheDefaultPlanInThePlayersLanguage) {
    ReminderLibrary library = library_of({deck("A", {stored_rule("r1")})});
    library.decks[0].name = "默认方案";
    EXPECT_EQ(exported(library, R"({"locale": "zh-CN"})")["name"], Json("默认方案"));
    EXPECT_EQ(exported(library, R"({"locale": "en-US"})")["name"], Json("Default plan"));
}

TEST(PackExport, TakesWhatThePlayerSaysAboutIt) {
    ReminderLibrary library = library_of({deck("A", {stored_rule("r1")})});
    library.decks[0].champion_key = "Ahri";
    library.decks[0].cover_champion = "Ahri";
    // A blank cover champion takes away the deck's own, and the pack then needs a lower engine.
    // Without any metadata the deck's cover is used and the engine is 10.
    const Json plain = exported(library, R"({"coverChampion": "  "})");
    EXPECT_FALSE(plain.find("coverChampion"));
    EXPECT_LT(plain["engine"].as_u64(), 7u);
    EXPECT_EQ(exported(library)["engine"].as_u64(), 10u);

    // Opponents raise the engine to 7. The scope names no champion, so the deck's is filled in.
    const Json against = exported(library, R"({"coverChampion": "", "name": "Mine", "locale": "en-US",
        "scope": {"championKeys": [], "positions": [], "opponentKeys": ["Zed"]}})");
    EXPECT_EQ(against["engine"].as_u64(), 7u);
    EXPECT_EQ(against["name"], Json("Mine"));
    EXPECT_EQ(against["locale"], Json("en-US"));
    EXPECT_EQ(against["scope"]["championKeys"], parsed(R"(["Ahri"])"));
    // An empty list of opponents is left out altogether.
    EXPECT_FALSE(
        exported(library, R"({"scope": {"championKeys": [], "positions": [], "opponentKeys": []}})")["scope"].find(
            "opponentKeys"));
}

TEST(PackExport, FitsWhatThePlayerWroteIntoAPack) {
    ReminderLibrary library =
        library_of({deck("A", {stored_rule("r1", R"({"name": "Two\nlines", "text": "Baron soon.\nWard first."})")})});
    library.decks[0].name = "My reminders for the first minutes in the jungle";
    const Json pack = exported(library);
    // The name is cut after 40 characters, even in the middle of a word. Line breaks in a rule's
    // name and text become spaces.
    EXPECT_EQ(pack["name"], Json("My reminders for the first minutes in th"));
    EXPECT_EQ(pack["rules"][0]["name"], Json("Two lines"));
    EXPECT_EQ(pack["rules"][0]["text"], Json("Baron soon. Ward first."));
}

TEST(PackExport, RefusesWhatIsNotThePlayersToPassOn) {
    ReminderLibrary library = library_of({deck("A", {stored_rule("r1")})});
    EXPECT_EQ(outcome(export_pack(library, parsed(R"({"deckId": "B"})"))), "reminder_deck_missing");
    // r1 exists, but in a deck; a looseTeachingId is looked for among the loose rules only.
    EXPECT_EQ(outcome(export_pack(library, parsed(R"({"looseTeachingId": "r1"})"))), "reminder_source_missing");
    library.decks[0].source = parsed(R"({"kind": "creator_pack"})");
    EXPECT_EQ(exported(library), Json("creator_pack_export_forbidden"));
}

}
