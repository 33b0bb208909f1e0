/*
 * Checks that ready-made reminders change their words with the language while all else about them
 * stays. A library is filled with the official packs and one template in a given language, then
 * translated and compared with one made in the other language from the start. Texts the player has
 * reworded must survive.
 */
#include "coach/reminders/library/library_language.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/library/builtin_templates.hpp"
#include "coach/reminders/library/library_loading.hpp"
#include "coach/reminders/library/pack_installation.hpp"

namespace tarnivel::coach {
namespace {

// Starts from an upgrade with no older data, so that what it holds comes from the seeding and the
// template alone.
ReminderLibrary ready_made(std::string_view locale) {
    ReminderLibrary library = upgrade_library_v3({}).value();
    seed_official_general_packs(library, locale);
    const TemplateChoice choice{.id = "map-check", .version = 1, .rule_id = "t", .locale = locale};
    EXPECT_TRUE(install_template(library, default_deck_id, choice));
    return library;
}

// "Mid Lane Core: Check the minimap = Check the minimap."
std::vector<std::string> words_of(const ReminderLibrary& library) {
    std::vector<std::string> words;
    for (const Deck& deck : library.decks)
        for (const Json& rule : deck.rules.items())
            words.push_back(fmt::format("{}: {} = {}", deck.name, rule["name"].to_text(), rule["text"].to_text()));
    return words;
}

TEST(ReminderLanguage, ReadyMadeRemindersFollowTheLanguage) {
    const std::vector<std::string> chinese = words_of(ready_made("zh-CN")), english = words_of(ready_made("en-US"));
    // A lower bound, so that the comparisons below cannot pass on nearly empty lists.
    ASSERT_GE(chinese.size(), 50u);
    ReminderLibrary library = ready_made("zh-CN");
    const ReminderLibrary before = library;
    // Translating into the language already in use must change nothing.
    translate_ready_made_texts(library, "zh-CN");
    EXPECT_EQ(library, before);
    translate_ready_made_texts(library, "en-US");
    EXPECT_EQ(words_of(library), english);
    translate_ready_made_texts(library, "zh-CN");
    EXPECT_EQ(library, before) << "nothing but the words has changed";
}

// Rewording is judged field by field: the rule's own text stays while its untouched name is still
// translated.
TEST(ReminderLanguage, WhatThePlayerHasRewordedStays) {
    ReminderLibrary library = ready_made("zh-CN");
    Json& mine = library.decks[1].rules.item(0);
    mine.set("text", "我的话");
    mine.set("cooldownSec", 77);
    const std::string name = mine["name"].to_text();
    translate_ready_made_texts(library, "en-US");
    const Json& now = library.decks[1].rules.item(0);
    EXPECT_EQ(now["text"], "我的话");
    EXPECT_EQ(now["cooldownSec"], 77);
    EXPECT_NE(now["name"].to_text(), name) << "which he left as it was";
}

}
}
