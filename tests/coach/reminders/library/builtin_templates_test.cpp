/*
 * Each built-in template is installed into a player's library and compared with its source, then
 * installed again. The refusals follow: a version other than the current one and a deck that
 * doesn't exist.
 */
#include "coach/reminders/library/builtin_templates.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/library/rules.hpp"

namespace tarnivel::coach {
namespace {

TEST(BuiltinTemplates, AreInstalledOnceInWhicheverLanguage) {
    for (const Json& each : builtin_reminder_templates().items()) {
        ReminderLibrary library = library_of({deck("A")});
        const std::string id(*each["id"].as_text());
        const auto install = [&](std::string_view rule_id, std::string_view locale) {
            return install_template(library, "A", {.id = id, .version = 1, .rule_id = rule_id, .locale = locale});
        };
        const auto installed = install("r1", "en-US");
        ASSERT_TRUE(installed) << id << installed.error().text();
        EXPECT_FALSE(installed->was_present) << id;
        const Json rule = std::as_const(library).decks[0].rules[0];
        EXPECT_EQ(rule["text"], each["textEn"]);
        EXPECT_EQ(rule["conditions"], each["conditions"]) << "as it is evaluated: " << id;
        // Switched off, the rule is still there. The second install, with another id and language,
        // must find it and return r1 instead of adding r2.
        library.decks[0].rules.item(0).set("enabled", false);
        const auto again = install("r2", "zh-CN");
        EXPECT_TRUE(again->was_present) << id;
        EXPECT_EQ(again->rule_id, "r1") << id;
    }
}

TEST(BuiltinTemplates, RefuseWhatThePlayerDidNotSee) {
    ReminderLibrary library = library_of({});
    EXPECT_EQ(outcome(template_rule({.id = "level-six", .version = 2, .rule_id = "r", .locale = "en-US"})),
              "reminder_template_changed");
    EXPECT_EQ(outcome(install_template(library, "Z", {.id = "level-six", .version = 1, .rule_id = "r"})),
              "reminder_deck_missing");
    // An empty deck id puts the rule among the loose ones. The locale is spelt in lower case here,
    // and the name comes out in Chinese.
    ASSERT_TRUE(install_template(library, {}, {.id = "level-six", .version = 1, .rule_id = "r", .locale = "en-us"}));
    EXPECT_EQ(std::as_const(library).loose_rules[0]["name"], "六级技能节点");
}

}
}
