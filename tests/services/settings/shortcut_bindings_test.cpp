/*
 * Checks how stored shortcuts are laid over the defaults, once in the report on conflicts and once
 * in the bindings meant for the hook. Both are given the same kinds of trouble: two actions on one
 * combination, values that aren't text, and actions the defaults don't have. The report names what
 * is wrong, while the list leaves out the actions concerned and logs them in one line.
 */
#include "services/settings/shortcut_bindings.hpp"
#include <gmock/gmock.h>
#include "support/captured.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

TEST(Shortcuts, ReportsWhatCollidesOrCannotBeRead) {
    struct Case {
        const char* name;
        const char* stored;
        const char* report;  // after the schema version
    };
    // Defaults take part in the comparison: only refresh is stored as " ctrl+v", and after its
    // spelling is evened out it meets the Ctrl+V of modeNext. An empty text is no error, so
    // modeNext isn't listed as invalid in the third case.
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
    // A stored null counts as no shortcuts of the user's own, so this is the plain list of
    // defaults.
    const auto defaults = bindings("null");
    EXPECT_EQ(defaults.size(), 24u);
    EXPECT_EQ(defaults.front(), "toggle Home 0");
    EXPECT_EQ(defaults.back(), "tabHold Tab 2");
    EXPECT_THAT(log.lines(), testing::IsEmpty());

    // The log names five actions, but mine is no default, so four of the 24 bindings go and 20
    // stay. The pairs are refresh with modeNext on Ctrl+V and mine with companionInvokeChat on
    // Alt+B; toggle isn't text.
    const auto left = bindings(R"({"refresh": "Ctrl+V", "toggle": 5, "mine": "Alt+B", "tabHold": "F1"})");
    EXPECT_EQ(left.size(), 20u);
    EXPECT_EQ(left.back(), "tabHold F1 2");
    EXPECT_THAT(
        log.lines(),
        testing::ElementsAre(testing::HasSubstr(R"(["companionInvokeChat","mine","modeNext","refresh","toggle"])")));
}

}
}
