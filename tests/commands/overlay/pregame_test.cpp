/*
 * Checks the commands with which the overlay pages arrange themselves before a match: layout, text
 * height, opening the main window and dragging. The fixture starts signed in and in a Rift draft,
 * and begin_mayhem switches the same draft to the other mode. Once the user has dragged a window,
 * its placement is marked as manual in the settings and docking gives way to it. Refusals are
 * tested along with the state they must leave alone.
 */
#include "commands/overlay/pregame.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/windows/window_drag.hpp"
#include "support/commands/command_test.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

using overlays::PregameLayout;

struct PregameCommands : test::CommandTest {
    PregameCommands() {
        application.managed().lend(drags);
        // Stands in for showing the main window and counts the calls, so that a test can tell a
        // refused request from one that opened it.
        add_pregame_commands(registry, context, [this]() -> Result<> {
            ++shown;
            return {};
        });
        settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value();
        const auto inner = state.inner.lock();
        inner->raw_gameflow_phase = "ChampSelect";
        inner->map_id = 11;
    }
    // The pointer and the drags belong to this fixture and are destroyed before the base's task
    // pool, so the tasks have to end here.
    ~PregameCommands() override { tasks.stop_all(); }  // a drag still looks at the pointer

    void begin_mayhem() { state.inner.lock()->queue_id = 2400; }
    bool is_manual(std::string_view mode) const {
        return settings.document()[fmt::format("{}PregameManualPlacement", mode)] == Json(true);
    }
    PregameLayout layout() const { return state.area<overlays::OverlayState>().lock()->pregame_layout; }

    int shown = 0;
    PointerState pointer;
    // The reader copies the fixture's pointer at each look, so a test can press the button by
    // changing the member after the drags were made.
    overlays::WindowDrags drags{context, [this]() -> PointerReader { return [this] { return pointer; }; }};
};

TEST_F(PregameCommands, KeepTheLayoutThatThePageWants) {
    const char* const rail = R"({"payload":{"view":"rail","docked":true}})";
    EXPECT_EQ(call("overlay_set_pregame_layout", rail, "overlay-main"),
              R"({"docked":true,"rail":false,"success":true,"view":"rail"})");
    EXPECT_EQ(layout(), (PregameLayout{PregameLayout::Mode::docked, PregameLayout::View::rail}));
    // The rail field tells the size that the window has, not the view asked for. It was false
    // above although the rail view was requested, and is true now although the request is for the
    // full view.
    application.window("overlay-main")->set_size(PhysicalSize{94, 43}).value();
    EXPECT_EQ(call("overlay_set_pregame_layout", R"({"payload":{"view":"full","docked":false}})", "overlay-main"),
              R"({"docked":false,"rail":true,"success":true,"view":"full"})");

    EXPECT_EQ(call("overlay_set_pregame_layout", rail, "main"), "overlay_main_only");
    EXPECT_EQ(call("overlay_set_pregame_layout", R"({"payload":{"view":"wide","docked":true}})", "overlay-main"),
              "invalid value for field `view`");
    begin_mayhem();
    EXPECT_EQ(call("overlay_set_pregame_layout", rail, "overlay-main"), "rift_draft_only");
    settings.commit_setting_value("authSession", {}).value();
    // The mayhem draft is still on, so this answer shows that the sign-in is checked before the
    // mode.
    EXPECT_EQ(call("overlay_set_pregame_layout", rail, "overlay-main"), "auth_required");
    // None of the refused requests has changed the layout: it is still that of the second request.
    EXPECT_EQ(layout(), (PregameLayout{PregameLayout::Mode::floating, PregameLayout::View::full}));
}

TEST_F(PregameCommands, LeaveTheWindowWhereThePlayerHasPutIt) {
    settings.commit_setting_value("riftPregameManualPlacement", true).value();
    // The page asks to be docked, but the manual placement wins and the window floats. The view is
    // still taken from the request.
    EXPECT_EQ(call("overlay_set_pregame_layout", R"({"payload":{"view":"compact","docked":true}})", "overlay-main"),
              R"({"docked":false,"rail":false,"success":true,"view":"compact"})");
    EXPECT_EQ(layout().mode, PregameLayout::Mode::floating);
}

TEST_F(PregameCommands, FitTheWindowToItsText) {
    application.create_window({.label = "overlay-main", .size = {320, 400}}).value();
    EXPECT_EQ(call("overlay_fit_pregame_text", R"({"payload":{"height":130}})", "overlay-main"), R"({"success":true})");
    // Just the height follows the text, from 400 to 130, while the width stays at 320.
    EXPECT_EQ(application.window("overlay-main")->inner_size().value(), (PhysicalSize{320, 130}));
    for (const char* height : {"0", "\"130\"", "null"})
        EXPECT_EQ(
            call("overlay_fit_pregame_text", fmt::format(R"({{"payload":{{"height":{}}}}})", height), "overlay-main"),
            "invalid value for field `height`");
    EXPECT_EQ(call("overlay_fit_pregame_text", R"({"payload":{"height":130}})", "overlay-lane"), "overlay_main_only");
}

TEST_F(PregameCommands, OpenTheMainWindowAtAChampion) {
    const auto open = [&](const char* champion, const char* window = "overlay-main") {
        return call("overlay_open_live_workspace", fmt::format(R"({{"payload":{{"championId":{}}}}})", champion),
                    window);
    };
    // Champion ids from 1 to 10000 are accepted, and null opens the window without a champion. A
    // number outside the range and a value of the wrong type get different errors.
    EXPECT_EQ(open("10000"), R"({"success":true})");
    EXPECT_EQ(open("null"), R"({"success":true})");
    EXPECT_EQ(shown, 2);
    EXPECT_EQ(open("10001"), "invalid_champion_id");
    EXPECT_EQ(open("0"), "invalid_champion_id");
    EXPECT_EQ(open("\"1\""), "invalid value for field `championId`");
    EXPECT_EQ(open("1", "overlay-draft-bp"), "draft_panel_inactive");
    EXPECT_EQ(shown, 2);
}

TEST_F(PregameCommands, LeaveTheWindowWhereTheUserPutsIt) {
    state.area<overlays::OverlayState>().lock()->pregame_layout = {PregameLayout::Mode::docked,
                                                                   PregameLayout::View::full};
    // A drag needs the primary button to be down. Without it the placement must not be marked as
    // manual, since that would end docking for a window nobody moved.
    EXPECT_EQ(call("overlay_begin_rift_pregame_drag", "{}", "overlay-main"), "draft_team_drag_not_pressed");
    EXPECT_FALSE(is_manual("rift")) << "nothing was dragged";
    pointer.primary_down = true;
    EXPECT_EQ(call("overlay_begin_rift_pregame_drag", "{}", "overlay-main"), R"({"success":true})");
    EXPECT_TRUE(is_manual("rift"));
    // The start of the drag is enough to undock the window, and its view stays as it was.
    EXPECT_EQ(layout(), (PregameLayout{PregameLayout::Mode::floating, PregameLayout::View::full}));

    // With teammates set, the request must also name the panel that belongs to the calling window.
    // Without it, the drag is that of the main overlay and other windows are refused.
    EXPECT_EQ(call("overlay_begin_rift_pregame_drag", R"({"teammates":true})", "overlay-draft-bp"),
              "draft_panel_window_only");
    EXPECT_EQ(call("overlay_begin_rift_pregame_drag", R"({"teammates":true,"panel":"draft_bp"})", "overlay-draft-bp"),
              R"({"success":true})");
    EXPECT_EQ(call("overlay_begin_rift_pregame_drag", "{}", "overlay-draft-bp"), "overlay_main_only");

    EXPECT_EQ(call("overlay_begin_mayhem_pregame_gesture", R"({"gesture":"move"})", "overlay-main"),
              "mayhem_draft_only");
    begin_mayhem();
    // The button is still down and the mode now fits, so the refusal is due to the capital letter:
    // gestures are compared exactly.
    EXPECT_EQ(call("overlay_begin_mayhem_pregame_gesture", R"({"gesture":"Resize"})", "overlay-main"),
              "invalid_gesture");
    EXPECT_EQ(call("overlay_begin_mayhem_pregame_gesture", R"({"gesture":"resize"})", "overlay-main"),
              R"({"success":true})");
    // Resizing counts as placing the window by hand just as moving does, and each mode has its own
    // mark.
    EXPECT_TRUE(is_manual("mayhem"));
}

}
}
