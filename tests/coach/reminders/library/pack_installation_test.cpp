/*
 * Checks how official packs get into a reminder library and how installed decks move on to a newer
 * revision. Imports and the seeding for a new user work on a library in memory. The refresh has no
 * call of its own here: it happens inside load_reminder_library, so those tests build a library
 * with revision 1 of a pack, write it to JSON and load it back.
 */
#include "coach/reminders/library/pack_installation.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/library/library_check.hpp"
#include "coach/reminders/library/library_loading.hpp"
#include "coach/reminders/library/rules.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/packs/pack_document.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

TEST(PackInstallation, InstallsAnOfficialPackOnce) {
    struct Case {
        const char *request, *outcome;
    };
    // All requests run in order on one library. The locale must match in case too ("en-us" is
    // refused), an unknown pack is reported before its absent revision, and an absent
    // expectedRevision counts as a changed one. Refused requests must leave no deck behind, which
    // the size of 1 after the loop shows.
    const Case cases[] = {
        {R"({"locale": "en-US", "expectedRevision": 2})", "invalid_official_pack"},
        {R"({"packId": "enemy-jungler-watch", "locale": "en-us", "expectedRevision": 2})", "invalid_pack_locale"},
        {R"({"packId": "other", "locale": "en-US"})", "official_pack_missing"},
        {R"({"packId": "enemy-jungler-watch", "locale": "en-US"})", "official_pack_revision_changed"},
        {R"({"packId": "enemy-jungler-watch", "locale": "en-US", "expectedRevision": 2})", ""},
    };
    ReminderLibrary library = library_of({});
    for (const Case& c : cases) EXPECT_EQ(outcome(import_official_pack(library, parsed(c.request))), c.outcome);
    ASSERT_EQ(library.decks.size(), 1);
    EXPECT_EQ(library.decks[0].name, "Enemy jungler watch");
    EXPECT_EQ(std::as_const(library.decks[0].rules)[0]["origin"], "official:enemy-jungler-watch@2");
    // An import adds the deck but doesn't apply it, unlike the seeding for a new user, after which
    // all six decks are applied.
    EXPECT_TRUE(library.applied_deck_ids.empty());

    // The locale isn't part of a pack's identity: asking for zh-CN finds the deck installed in
    // en-US and adds no second one.
    const auto again = import_official_pack(
        library, parsed(R"({"packId": "enemy-jungler-watch", "locale": "zh-CN", "expectedRevision": 2})"));
    EXPECT_TRUE(again->was_present);
    EXPECT_EQ(again->deck_id, library.decks[0].id);
}

TEST(PackInstallation, ANewUserGetsADeckForEachRole) {
    ReminderLibrary library = upgrade_library_v3({}).value();
    seed_official_general_packs(library, "en-US");
    std::vector<std::string> names;
    for (const Deck& deck : library.decks) names.push_back(deck.name);
    // Order counts here. The default deck comes first and keeps its Chinese name although the
    // seeding asks for en-US.
    EXPECT_THAT(names, ElementsAre("默认方案", "Top Lane Core", "Jungle Core", "Mid Lane Core", "Bot Lane Core",
                                   "Support Core"));
    EXPECT_EQ(library.applied_deck_ids.size(), 6);
    EXPECT_EQ(outcome(validate_reminder_library(library)), "");
}

// A library with the first revision of a pack, as it was installed then
ReminderLibrary with_first_revision(std::string_view pack_id, std::string_view locale) {
    const Json pack =
        check_pack_document(official_pack(first_official_reminder_packs(), pack_id)["locales"][locale]).value();
    Deck installed = deck("A", {});
    installed.rules = pack_rules_for_install(pack, official_origin(pack_id, 1)).value();
    installed.source = official_source(pack_id, 1, pack);
    return library_of({installed});
}

TEST(PackRefresh, InstalledDecksFollowTheNewRevision) {
    for (const char* pack_id : {"jungle-recommended", "objective-prep", "enemy-jungler-watch"}) {
        ReminderLibrary old = with_first_revision(pack_id, "en-US");
        // Only the text is changed, with no sourceEdited flag set beside it: the load has to
        // notice the edit by itself.
        Json& edited = old.decks[0].rules.item(1);
        edited.set("text", "My own words.");
        const auto loaded = load_reminder_library(reminder_library_json(old));
        ASSERT_TRUE(loaded) << pack_id << " " << loaded.error().text();
        EXPECT_EQ(loaded->revision, 1) << pack_id;
        EXPECT_EQ(loaded->execution_epoch, 1) << pack_id;
        const Json& rules = loaded->decks[0].rules;
        const Json current = export_pack_entries(rules),
                   wanted = official_pack(official_reminder_packs(), pack_id)["locales"]["en-US"]["rules"];
        for (std::size_t i = 0; i < rules.size(); ++i) {
            EXPECT_EQ(rules[i]["origin"], official_origin(pack_id, 2));
            // An absent sourceEdited reads as null, so untouched rules must lack the flag. The
            // edited rule 1 also keeps its old limits, while the others take those of the current
            // pack.
            EXPECT_EQ(rules[i]["sourceEdited"], i == 1 ? Json(true) : Json()) << pack_id << i;
            for (const char* limit : {"cooldownSec", "cooldownByDensity", "maxPerGame"})
                EXPECT_EQ(rules[i][limit], i == 1 ? old.decks[0].rules.item(1)[limit] : wanted[i][limit])
                    << pack_id << i;
        }
        EXPECT_EQ(rules[1]["text"], "My own words.");
        // A second load must change nothing, or the revision would grow with each start.
        EXPECT_EQ(load_reminder_library(reminder_library_json(*loaded)).value(), *loaded) << "once is enough";
    }
}

TEST(PackRefresh, LeavesWhatItDoesNotKnow) {
    ReminderLibrary library = with_first_revision("objective-prep", "zh-CN");
    // With a content hash that fits no known pack, the deck is left as it is, still at revision 1.
    library.decks[0].source->set("contentHash", std::string(64, 'a'));
    EXPECT_EQ(load_reminder_library(reminder_library_json(library)).value(), library);
}

}
}
