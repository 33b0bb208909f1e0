#include <gmock/gmock.h>
#include "platform/system/windows.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/companion_desktop.hpp"

// What opens around the companion's figure.
namespace tarnivel::test {
namespace {

constexpr const char* text_box = "Tarnivel Chat";

class CompanionPanelsWindow : public CompanionDesktop {
protected:
    CompanionPanelsWindow() {
        start();
        program->invoke("main", "companion_open_native_window");
        EXPECT_TRUE(comes_to("companion-pet", "!!document.querySelector('.figure-place')"));
    }
    void tap(unsigned long key) {
        display.press_key(key);
        display.release_key(key);
    }
    static std::optional<Bounds> place_of(std::string_view title) {
        const auto windows = list_windows().value_or(std::vector<DesktopWindow>());
        for (const DesktopWindow& window : windows)
            if (window.title == title && window.visible) return window.bounds;
        return {};
    }
    bool comes_to(std::string_view window, std::string_view state) {
        return eventually([&] { return program->evaluate_if_there(window, state) == Json(true); });
    }
};

TEST_F(CompanionPanelsWindow, TheTextBoxGivesTheKeyboardBackToTheGame) {
    const ScriptedGameWindow game({100, 50, 1280, 720});
    const auto comes_to_hear = [&](const char* what) { return eventually([&] { return game.seen().back() == what; }); };
    ASSERT_TRUE(comes_to_hear("focused"));
    display.click(1870, 990);
    EXPECT_TRUE(comes_to("companion-input", "document.hasFocus() && document.activeElement.matches('textarea')"));
    EXPECT_TRUE(eventually([] { return place_of(text_box) == Bounds{1540, 952, 288, 76}; }));
    EXPECT_TRUE(comes_to_hear("unfocused"));

    tap(0xff1b);
    EXPECT_TRUE(comes_to_hear("focused"));
    EXPECT_TRUE(eventually([] { return !place_of(text_box); }));
}

// He is choosing what the companion sees, so the menu stays.
TEST_F(CompanionPanelsWindow, AClickBringsTheKeyboard) {
    const ScriptedGameWindow game({100, 50, 1280, 720});
    program->invoke("main", "companion_shell_set_panel_visible",
                    parsed(R"({"key": "screen_config_panel", "visible": true})"));
    ASSERT_TRUE(game.wait_for("focused"));
    display.click(1870, 990, 3);
    EXPECT_TRUE(comes_to("companion-menu", "document.hasFocus()"));
    display.click(600, 400);
    EXPECT_TRUE(comes_to("companion-menu", "!document.hasFocus()"));
    const auto menu = place_of("Tarnivel Companion Menu");
    ASSERT_TRUE(menu);
    display.click(menu->x + 4, menu->y + 20);
    EXPECT_TRUE(comes_to("companion-menu", "document.hasFocus()"));
}

}
}
