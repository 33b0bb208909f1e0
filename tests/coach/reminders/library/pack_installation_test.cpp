#include "coach/reminders/library/pack_installation.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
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
    const Case cases[] = {
        {R"({"locale": "en-US", "expectedRevision": 2})", "invalid_official_pack"},
        {R"({"packId": "enemy-jungler-watch", "locale": "en-us", "expectedRevision": 3})", "invalid_pack_locale"},
        {R"({"packId": "other", "locale": "en-US"})", "official_pack_missing"},
        {R"({"packId": "enemy-jungler-watch", "locale": "en-US"})", "official_pack_revision_changed"},
        {R"({"packId": "enemy-jungler-watch", "locale": "en-US", "expectedRevision": 3})", ""},
    };
    ReminderLibrary library = library_of({});
    for (const Case& c : cases) EXPECT_EQ(outcome(import_official_pack(library, parsed(c.request))), c.outcome);
    ASSERT_EQ(library.decks.size(), 1);
    EXPECT_EQ(library.decks[0].name, "Enemy jungler watch");
    EXPECT_EQ(std::as_const(library.decks[0].rules)[0]["origin"], "official:enemy-jungler-watch@3");
    EXPECT_TRUE(library.applied_deck_ids.empty());

    const auto again = import_official_pack(
        library, parsed(R"({"packId": "enemy-jungler-watch", "locale": "zh-CN", "expectedRevision": 3})"));
    EXPECT_TRUE(again->was_present);
    EXPECT_EQ(again->deck_id, library.decks[0].id);
}

TEST(PackInstallation, ANewUserGetsADeckForEachRole) {
    ReminderLibrary library = upgrade_library_v3({}).value();
    seed_official_general_packs(library, "en-US");
    std::vector<std::string> names;
    for (const Deck& deck : library.decks) names.push_back(deck.name);
    EXPECT_THAT(names, ElementsAre("默认方案", "Top Lane Core", "Jungle Core", "Mid Lane Core", "Bot Lane Core",
                                   "Support Core"));
    EXPECT_EQ(library.applied_deck_ids.size(), 6);
    EXPECT_EQ(outcome(validate_reminder_library(library)), "");
}

// A library with an earlier revision of a pack, as it was installed then
ReminderLibrary with_earlier(const Json& entry, std::string_view locale) {
    const std::string_view id = text_of(entry["id"]);
    const Json pack = check_pack_document(entry["locales"][locale]).value();
    Deck installed = deck("A", {});
    installed.rules = pack_rules_for_install(pack, official_origin(id, entry["revision"])).value();
    installed.source = official_source(id, entry["revision"], pack);
    return library_of({installed});
}

TEST(PackRefresh, InstalledDecksFollowTheCurrentRevision) {
    for (const Json& entry : earlier_official_reminder_packs()["packs"].items())
        for (const char* locale : {"zh-CN", "en-US"}) {
            const std::string id = fmt::format("{}@{}", text_of(entry["id"]), *entry["revision"].as_u64());
            const Json& current = official_pack(official_reminder_packs(), text_of(entry["id"]));
            const ReminderLibrary old = with_earlier(entry, locale);
            const auto loaded = load_reminder_library(reminder_library_json(old));
            ASSERT_TRUE(loaded) << id << " " << loaded.error().text();
            EXPECT_EQ(loaded->revision, 1) << id;
            EXPECT_EQ(loaded->execution_epoch, 1) << id;
            EXPECT_EQ(export_pack_entries(loaded->decks[0].rules),
                      check_pack_document(current["locales"][locale]).value()["rules"])
                << id;
            EXPECT_EQ(load_reminder_library(reminder_library_json(*loaded)).value(), *loaded) << "once is enough";
            EXPECT_EQ(load_reminder_library(reminder_library_json(old)).value(), *loaded) << "the ids stay";
        }
}

TEST(PackRefresh, WhatThePlayerHasMadeOfADeckStays) {
    ReminderLibrary old =
        with_earlier(official_pack(earlier_official_reminder_packs(), "official-mid-general"), "en-US");
    Json rules = Json::array();
    for (Json& rule : old.decks[0].rules.take_items()) {
        const std::string name(text_of(std::as_const(rule)["name"]));
        if (name == "Opening · Early strong enemy jungler") continue;  // he has deleted it
        if (name == "Spend gold before Dragon") rule.set("text", "My own words.");
        if (name == "Mid prio before first scuttle") rule.set("enabled", false);
        if (one_of(name, {"Mid prio before first scuttle", "Enemy jungler spotted"}))
            old.favorite_rule_ids.emplace_back(text_of(std::as_const(rule)["id"]));
        rules.push(std::move(rule));
    }
    rules.push(stored_rule());
    old.decks[0].rules = std::move(rules);

    const ReminderLibrary loaded = load_reminder_library(reminder_library_json(old)).value();
    const Json& now = loaded.decks[0].rules;
    const auto named = [&](std::string_view name) {
        const auto found = std::ranges::find_if(now.items(), [&](const Json& rule) { return rule["name"] == name; });
        return found == now.items().end() ? Json() : *found;
    };
    EXPECT_EQ(named("Spend gold before Dragon")["text"], "My own words.");
    EXPECT_EQ(named("Spend gold before Dragon")["sourceEdited"], true);
    EXPECT_EQ(named("Spend gold before Dragon")["origin"], "official:official-mid-general@4");
    EXPECT_EQ(named("Mid prio before first scuttle")["enabled"], false);
    EXPECT_TRUE(named("Opening · Early strong enemy jungler").is_null());
    EXPECT_TRUE(named("Enemy jungler spotted").is_null()) << "the pack has it no more";
    EXPECT_FALSE(named("Baron is free").is_null());
    EXPECT_EQ(now[now.size() - 1]["id"], "r1");
    EXPECT_THAT(loaded.favorite_rule_ids, ElementsAre(text_of(named("Mid prio before first scuttle")["id"])));
}

TEST(PackRefresh, LeavesWhatItDoesNotKnow) {
    ReminderLibrary library = with_earlier(official_pack(earlier_official_reminder_packs(), "objective-prep"), "zh-CN");
    library.decks[0].source->set("contentHash", std::string(64, 'a'));
    EXPECT_EQ(load_reminder_library(reminder_library_json(library)).value(), library);
}

}
}
