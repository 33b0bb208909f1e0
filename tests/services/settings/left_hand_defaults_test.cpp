/*
 * Checks how migrate_left_hand_defaults rewrites activeShortcuts: it returns a changed document
 * the first time and nothing when given its own result. Replacements must neither override a
 * player's choice nor take a combination that another action holds.
 */
#include "services/settings/left_hand_defaults.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::settings {
namespace {

TEST(Shortcuts, OldDefaultsMoveToTheLeftHandOnce) {
    struct Case {
        const char* name;
        const char* stored;
        const char* migrated;
    };
    // With Ctrl+V held by modePrev, the absent modeNext is written as Ctrl+C; when toggle holds
    // that as well, it becomes an empty text.
    const Case cases[] = {
        {"an old default in any spelling", R"({"companionVoicePushToTalk": "ctrl+alt+v"})",
         R"({"companionVoicePushToTalk":"V"})"},
        {"the player's own choice stays", R"({"mouseMode": "Ctrl+Tilde", "refresh": "F5", "toggleSmoothMode": 1})",
         R"({"mouseMode":"Ctrl+Tilde","refresh":"F5","toggleSmoothMode":1})"},
        {"a taken new default leaves the old one", R"({"modePrev": "Ctrl+V"})",
         R"({"modeNext":"Ctrl+C","modePrev":"Ctrl+V"})"},
        {"or none when that is taken too", R"({"modePrev": "Ctrl+V", "toggle": "Ctrl+C"})",
         R"({"modeNext":"","modePrev":"Ctrl+V","toggle":"Ctrl+C"})"},
        {"an empty object stays one", "{}", "{}"},
    };
    for (const Case& c : cases) {
        const SettingsDocument document(Json::object({{"activeShortcuts", parsed(c.stored)}}));
        const auto migrated = migrate_left_hand_defaults(document);
        ASSERT_TRUE(migrated) << c.name;
        EXPECT_EQ((*migrated)["activeShortcuts"].to_text(), c.migrated) << c.name;
        // Holds for the empty object too, whose shortcuts don't change, so the mark of a finished
        // migration must lie elsewhere in the document.
        EXPECT_FALSE(migrate_left_hand_defaults(*migrated)) << c.name;
    }
}

}
}
