#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/windows.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/companion_desktop.hpp"

// The companion's figure on the player's desktop, as he and the program's pages open, grow and hide it.
namespace tarnivel::test {
namespace {

constexpr std::uint32_t game_blue = 0x1f4f9f;

class CompanionWindow : public CompanionDesktop {
protected:
    Json invoke(std::string_view command, std::string_view arguments = "{}") {
        return program->invoke("main", command, parsed(arguments));
    }
    static std::optional<Bounds> figure() {
        const auto windows = list_windows().value_or(std::vector<DesktopWindow>());
        for (const DesktopWindow& window : windows)
            if (window.title == "Tarnivel Companion" && window.visible) return window.bounds;
        return {};
    }
    bool settings_have_it() {
        program->evaluate("main", "location.hash = '#/settings/account', true");
        program->wait_until("main", R"(!!document.querySelector('a[href="#/settings/account"]'))");
        invoke("companion_get_native_window_state");  // behind the page's own question
        return program->evaluate("main", R"(!!document.querySelector('a[href="#/settings/companion"]'))") == Json(true);
    }
    Json presence() { return invoke("companion_session_get_state")["presence"]; }
    // Of the figure and the game, from the top down
    static std::string order() {
        std::string names;
        const auto windows = list_windows().value_or(std::vector<DesktopWindow>());
        for (const DesktopWindow& window : windows) {
            const bool is_figure = window.title == "Tarnivel Companion";
            if (window.visible && (is_figure || window.title == "League of Legends (TM) Client"))
                names += fmt::format("{}{}", names.empty() ? "" : ", ", is_figure ? "figure" : "game");
        }
        return names;
    }
    bool comes_to_show(std::string_view window, std::string_view script) {
        return eventually([&] { return program->evaluate_if_there(window, script) == Json(true); });
    }
    static bool comes_to(const std::optional<Bounds>& place) {
        return eventually([&] { return figure() == place; });
    }
};

TEST_F(CompanionWindow, ItIsThereForNobodyUntilItIsSwitchedOn) {
    start({});
    EXPECT_EQ(invoke("companion_open_native_window")["reason"], Json("flag_disabled"));
    EXPECT_EQ(invoke("companion_get_native_window_state")["enabled"], Json(false));
    EXPECT_FALSE(figure());
    EXPECT_FALSE(settings_have_it());
}

TEST_F(CompanionWindow, ItComesGrowsAndLeavesWithItsUser) {
    start({{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"}});
    EXPECT_TRUE(eventually([&] { return settings_have_it(); }));
    const auto in_front = active_window();
    EXPECT_EQ(invoke("companion_open_native_window")["success"], Json(true));
    constexpr Bounds small{1838, 958, 64, 64};
    EXPECT_TRUE(comes_to(small));
    EXPECT_EQ(active_window(), in_front);

    invoke("companion_set_anchor_presentation_mode", R"({"mode": " Expanded "})");
    EXPECT_TRUE(comes_to(Bounds{1602, 562, 300, 460}));
    invoke("companion_set_anchor_presentation_mode", R"({"mode": "compact"})");
    EXPECT_TRUE(comes_to(small));

    invoke("auth_sync_token_to_runtime", R"({"token": "t2"})");
    EXPECT_EQ(invoke("companion_get_native_window_state")["visible"], Json(true)) << "still the same user";
    invoke("auth_clear_session");
    EXPECT_TRUE(comes_to({}));
    EXPECT_EQ(invoke("companion_open_native_window")["reason"], Json("auth_required"));
}

TEST_F(CompanionWindow, ItStepsAsideForAGameThatFillsTheScreen) {
    start({{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"}});
    invoke("companion_presence_native_worker_start", R"({"refreshWindowCatalog": false})");
    invoke("companion_open_native_window");
    const auto colour = [&] { return display.colour_at(1838 + 32, 958 + 32); };  // in the middle of the figure

    std::optional<ScriptedGameWindow> game(std::in_place, Bounds{100, 50, 1280, 720});
    EXPECT_TRUE(eventually([&] { return order() == "figure, game"; }));
    game->fill_screen();
    EXPECT_TRUE(eventually([&] { return order() == "game, figure"; }));
    EXPECT_TRUE(eventually([&] { return colour() == game_blue; }));
    EXPECT_EQ(presence()["currentGameKey"], Json("league_of_legends"));
    EXPECT_THAT(game->seen(), testing::Not(testing::Contains("unfocused")));
    game->move({100, 50, 1280, 720});
    EXPECT_TRUE(eventually([&] { return order() == "figure, game"; }));

    game.reset();
    EXPECT_TRUE(eventually([&] { return presence()["detected"] == Json(false); }));
    std::vector<std::string> events;
    const Json known = presence();
    for (const Json& event : known["recentProcessEvents"].items()) events.emplace_back(*event["kind"].as_text());
    EXPECT_THAT(events, testing::ElementsAre("start", "stop_pending", "stop_confirmed"));
    EXPECT_TRUE(eventually([&] { return order() == "figure"; }));
}

TEST_F(CompanionWindow, ThePlayerPutsItWhereHeLikes) {
    start({{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"}, {"TARNIVEL_COMPANION_REGION_HIT_TEST_ENABLED", "1"}});
    invoke("companion_open_native_window");
    ASSERT_TRUE(comes_to(Bounds{1838, 958, 64, 64}));
    EXPECT_TRUE(eventually([&] {
        return invoke("companion_get_pointer_policy")["regionHitTestEnabled"] == Json(true);
    })) << "its page tells where something is drawn, and leaves the other clicks to the desktop";

    display.move_pointer(1870, 1000);
    display.press();
    display.move_pointer(1860, 990);
    EXPECT_TRUE(eventually([&] { return figure() != Bounds{1838, 958, 64, 64}; }));
    display.move_pointer(870, 500);
    display.release();
    EXPECT_TRUE(comes_to(Bounds{838, 458, 64, 64}));

    invoke("companion_close_native_window");
    EXPECT_EQ(invoke("companion_get_pointer_policy")["regionHitTestEnabled"], Json(false));
    invoke("companion_open_native_window");
    EXPECT_TRUE(eventually([&] {
        return invoke("companion_get_pointer_policy")["regionHitTestEnabled"] == Json(true);
    })) << "whenever it is shown";
}

TEST_F(CompanionWindow, ItComesWhenThePlayerCallsIt) {
    constexpr unsigned long control = 0xffe3, alt = 0xffe9;
    start({{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"}, {"TARNIVEL_PERF_SAFE_MODE", "0"}});
    const auto comes_by = [&](unsigned long key, const char* persona) {
        const unsigned long keys[] = {control, alt, key};
        for (const unsigned long each : keys) display.press_key(each);
        for (const unsigned long each : keys) display.release_key(each);
        return eventually([&] {
            return figure() && invoke("companion_session_get_state")["session"]["personaSlot"] == Json(persona);
        });
    };
    EXPECT_TRUE(comes_by('m', "viviro"));
    EXPECT_TRUE(comes_by('l', "didi"));
    invoke("companion_close_native_window");
    EXPECT_TRUE(comes_by('m', "viviro"));
}

// On a sharp display, each pixel of a page has four of the screen.
TEST_F(CompanionWindow, ItComesByItselfWhereThePlayerHasPutIt) {
    const std::vector<std::pair<std::string, std::string>> environment{
        {"GDK_SCALE", "2"},
        {"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"},
        {"TARNIVEL_COMPANION_NATIVE_WINDOW_AUTO_OPEN", "1"}};
    start(environment);
    ASSERT_TRUE(comes_to(Bounds{1756, 836, 128, 128}));

    invoke("companion_move_native_window_by", R"({"deltaX": -200, "deltaY": -100})");
    constexpr Bounds there{1556, 736, 128, 128};
    ASSERT_TRUE(comes_to(there));
    ASSERT_TRUE(eventually([&] {
        const auto stored = read_json(profile.data_folder() / "settings.json");
        return stored && (*stored)["windowMemories"]["companion-pet"]["x"] == Json(778.0);
    }));

    program.reset();
    start(environment);
    EXPECT_TRUE(comes_to(there));
}

// Its worker goes on reporting meanwhile, and knows nothing of queues.
TEST_F(CompanionWindow, ItLeavesTheQueueForGood) {
    start({{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"}});
    EXPECT_EQ(invoke("companion_open_native_window")["success"], Json(true));
    const auto waits = invoke("companion_session_patch_transport", R"({"payload": {"gatewayCode": "901"}})");
    EXPECT_EQ(waits["session"]["phase"], Json("queueing"));
    EXPECT_EQ(waits["railGovernor"]["blocked"], Json(true));
    program->wait_until("companion-pet", "Boolean(document.querySelector('.figure.thinking'))");
    display.click(1870, 990);
    EXPECT_TRUE(comes_to_show("companion-blocking", "document.body.textContent.includes(\"I'm waiting in line\")"));
    const auto over = invoke("companion_session_apply_gateway_outcome", R"({"payload": {"outcome": "ready"}})");
    EXPECT_EQ(over["session"]["phase"], Json("idle"));
    const auto shows_notice = [&] {
        const Json known = invoke("companion_session_get_state");
        return std::ranges::any_of(known["windowShell"]["surfaces"].items(), [](const Json& surface) {
            return surface["key"] == Json("blocking_panel") && surface["visible"] == Json(true);
        });
    };
    EXPECT_TRUE(eventually([&] { return !shows_notice(); }));
    display.click(1870, 990);
    EXPECT_TRUE(comes_to_show("companion-input", "document.hasFocus()"));

    const auto ticks = [&] {
        const Json known = invoke("companion_session_get_state")["session"];
        EXPECT_EQ(known["phase"], Json("idle"));
        return known["transportContext"]["presenceNativeWorkerTickCount"].as_u64().value_or(0);
    };
    const std::uint64_t before = ticks();
    EXPECT_TRUE(eventually([&] { return ticks() > before + 2; }));
}

}
}
