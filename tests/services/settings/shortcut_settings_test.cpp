/*
 * Saves patches of shortcuts through ShortcutSettings and looks at three things: what is stored,
 * what is returned and how often the saved signal was sent. A patch is checked together with the
 * stored shortcuts and the defaults, and a collision it causes refuses the whole patch. Inspecting
 * gives the same verdict as a report.
 */
#include "services/settings/shortcut_settings.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

struct ShortcutSettingsTest : testing::Test {
    test::TemporaryFolder folder;
    // The tabWin entry shows whether a save took place: a successful one drops it, and a refused
    // one leaves it as it was.
    Settings settings{folder.path() / "settings.json", SettingsDocument(parsed(R"({"activeShortcuts":{"tabWin":1}})"))};
    ShortcutSettings shortcuts{settings};
    int saved = 0;

    void SetUp() override {
        shortcuts.saved.add([this](const Json&) { ++saved; });
    }
    std::string stored() const { return (*settings.read_setting_value("activeShortcuts")).to_text(); }
};

TEST_F(ShortcutSettingsTest, SavesAPatchAndReturnsAllShortcuts) {
    // The empty text for refresh is stored and wins over the default. tabPlan is in the patch but
    // is neither stored nor returned, while the result also lists defaults that nobody stored.
    const Json all = shortcuts.save_shortcut_settings(parsed(R"({"refresh":"","tabPlan":"Ctrl+P"})")).value();
    EXPECT_EQ(stored(), R"({"refresh":""})");
    EXPECT_EQ(all.to_text(), R"({"mayhemConfirmLeft":"Alt+Z","mayhemConfirmMiddle":"Alt+X",)"
                             R"("mayhemConfirmRight":"Alt+C","refresh":"","skipCoachVoiceLine":"Ctrl+Space"})");
    // A null patch is accepted and announced like any other, which makes it the second save.
    EXPECT_TRUE(shortcuts.save_shortcut_settings(nullptr));
    EXPECT_EQ(saved, 2);
}

TEST_F(ShortcutSettingsTest, RefusesACollisionWithADefaultAsAWhole) {
    const Json patch = parsed(R"({"refresh":"Ctrl+J","toggle":"End"})");
    // The error carries the whole report as JSON behind its prefix. toggleSmoothMode isn't in the
    // patch, so it collides through its default, and the End for toggle, which collides with
    // nothing, isn't saved either.
    const std::string error = shortcuts.save_shortcut_settings(patch).error().text();
    constexpr std::string_view prefix = "shortcut_registry_invalid:";
    ASSERT_TRUE(error.starts_with(prefix)) << error;
    EXPECT_EQ(parsed(error.substr(prefix.size()))["conflicts"][0]["shortcutIds"].to_text(),
              R"(["refresh","toggleSmoothMode"])");
    EXPECT_EQ(stored(), R"({"tabWin":1})");
    EXPECT_EQ(saved, 0);
    EXPECT_EQ(shortcuts.inspect_shortcut_conflicts(patch).value()["valid"], Json(false));
    EXPECT_EQ(shortcuts.inspect_shortcut_conflicts(nullptr).value()["valid"], Json(true));
    EXPECT_EQ(shortcuts.save_shortcut_settings(7).error().text(), "expected object payload, got number");
}

// A newer or an older program may have stored a collision between actions that no page of this one shows.
TEST_F(ShortcutSettingsTest, AnOldCollisionIsInNobodysWay) {
    // An empty patch still reports this collision, but F8 for toggle passes because it adds
    // nothing to it. F9 for toggle would join it and is refused. Saving leaves the three old
    // entries as they are, even the 7.
    const Json collision = parsed(R"({"refresh":"F9","prevPage":"F9","scrollUp":7})");
    ASSERT_TRUE(settings.commit_setting_value("activeShortcuts", collision));
    const auto is_valid = [&](const char* patch) {
        return shortcuts.inspect_shortcut_conflicts(parsed(patch)).value()["valid"] == Json(true);
    };
    EXPECT_FALSE(is_valid("{}"));
    EXPECT_TRUE(is_valid(R"({"toggle":"F8"})"));
    EXPECT_FALSE(is_valid(R"({"toggle":"F9"})"));
    EXPECT_TRUE(shortcuts.save_shortcut_settings(parsed(R"({"toggle":"F8"})")));
    EXPECT_EQ(stored(), R"({"prevPage":"F9","refresh":"F9","scrollUp":7,"toggle":"F8"})");
}

}
}
