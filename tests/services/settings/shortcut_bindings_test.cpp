#include "services/settings/shortcut_bindings.hpp"
#include <gmock/gmock.h>
#include "support/captured.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

TEST(Shortcuts, ReadsCombinationsInAnySpelling) {
    struct Case {
        const char* text;
        std::uint32_t key;  // 0: no combination
        int modifiers;
    };
    const Case cases[] = {{"Ctrl+Alt+M", 77, 5},
                          {" ctrl + alt + m ", 77, 5},
                          {"Control+Option+M", 77, 5},
                          {"cmd+Shift+f8", 119, 10},
                          {"PgUp", 33, 0},
                          {"pgup", 0, 0},
                          {"Shift", 0, 0},
                          {"Ctrl+", 0, 0},
                          {"Ctrl+A+B", 0, 0},
                          {"", 0, 0},
                          {"Ctrl+Ctrl+backquote", 192, 1},
                          {"Mouse4", 5, 0},
                          {"Down", 40, 0},
                          {"F16", 127, 0},
                          {"Divide", 111, 0},
                          {"Quote", 222, 0},
                          {"return", 13, 0},
                          {"Num9", 105, 0},
                          {"9", 57, 0}};
    for (const Case& c : cases) {
        const auto combo = parse_shortcut_combo(c.text);
        EXPECT_EQ(combo ? combo->key : 0, c.key) << c.text;
        EXPECT_EQ(combo ? combo->modifiers : 0, c.modifiers) << c.text;
    }
}

TEST(Shortcuts, ReportsWhatCollidesOrCannotBeRead) {
    struct Case {
        const char* name;
        const char* stored;
        const char* report;  // after the schema version
    };
    const Case cases[] = {
        {"the defaults are sound", "{}", R"("valid":true,"conflicts":[],"invalidShortcutIds":[]})"},
        {"two actions", R"({"refresh": " ctrl+v"})",
         R"("valid":false,"conflicts":[{"combo":"Ctrl+V","shortcutIds":["modeNext","refresh"]}],"invalidShortcutIds":[]})"},
        {"no text, no key, no shortcut at all",
         R"({"toggle": 5, "refresh": "Ctrl+Nothing", "playAudio": 1, "modeNext": ""})",
         R"("valid":false,"conflicts":[],"invalidShortcutIds":["refresh","toggle"]})"},
        {"a late action gives way to something unknown", R"({"mine": "alt+z"})",
         R"("valid":true,"conflicts":[],"invalidShortcutIds":[]})"},
        {"other actions don't", R"({"mine": "Ctrl+T"})",
         R"("valid":false,"conflicts":[{"combo":"Ctrl+T","shortcutIds":["mine","refresh"]}],"invalidShortcutIds":[]})"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(build_shortcut_conflict_report(parsed(c.stored)).to_text(),
                  R"({"schemaVersion":"tarnivel_shortcut_conflict_report_v1",)" + std::string(c.report))
            << c.name;
}

TEST(Shortcuts, TheHookGetsWhatIsUnambiguous) {
    test::CapturedLog log{log::Level::info};
    const auto bindings = [](const char* stored) {
        Settings settings("unused", SettingsDocument(Json::object({{"activeShortcuts", parsed(stored)}})));
        std::vector<std::string> list;
        for (const ShortcutBinding& binding : load_effective_shortcut_bindings(settings))
            list.push_back(binding.action + " " + binding.combo + " " + std::to_string(int(binding.trigger)));
        return list;
    };
    const auto defaults = bindings("null");
    EXPECT_EQ(defaults.size(), 24u);
    EXPECT_EQ(defaults.front(), "toggle Home 0");
    EXPECT_EQ(defaults.back(), "tabHold Tab 2");
    EXPECT_THAT(log.lines(), testing::IsEmpty());

    const auto left = bindings(R"({"refresh": "Ctrl+V", "toggle": 5, "mine": "Alt+B", "tabHold": "F1"})");
    EXPECT_EQ(left.size(), 20u);
    EXPECT_EQ(left.back(), "tabHold F1 2");
    EXPECT_THAT(
        log.lines(),
        testing::ElementsAre(testing::HasSubstr(R"(["companionInvokeChat","mine","modeNext","refresh","toggle"])")));
}

TEST(Shortcuts, OldDefaultsMoveToTheLeftHandOnce) {
    struct Case {
        const char* name;
        const char* stored;
        const char* migrated;
    };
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
        EXPECT_FALSE(migrate_left_hand_defaults(*migrated)) << c.name;
    }
}

}
}
