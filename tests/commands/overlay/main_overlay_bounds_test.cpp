/*
 * Checks how the main overlay window is moved, limited and put back to its default place. The
 * commands work on the bridge state, the settings and the remembered window places together, and a
 * reset has to bring all three back in step. The fixture lends its own window factory and memory
 * store to the application, so a test can plant places beforehand and look at them afterwards. The
 * last test makes saving fail, to see that a reset isn't half done.
 */
#include "commands/overlay/main_overlay_bounds.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/overlays/places/panel_rects.hpp"
#include "services/overlays/places/pregame_layout.hpp"
#include "services/overlays/places/window_memories.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "support/commands/command_test.hpp"
#include "support/full_disk.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

using overlays::LogicalRect;
using overlays::PregameLayout;

// The store uses the task pool and the factory uses the context, so the pool is declared before
// the store. Both exist by the time the constructor's body lends them.
struct MainOverlayBounds : test::CommandTest {
    MainOverlayBounds() {
        application.managed().lend(factory);
        application.managed().lend(memories);
        add_main_overlay_bounds_commands(registry, context);
    }
    void set_phase(const char* phase) { state.inner.lock()->raw_gameflow_phase = phase; }
    // Fills in get, update or reset in the command's name and parses the answer. Refusals that are
    // plain text and not JSON have to go through call instead.
    Json answer(const char* what, const char* arguments = "{}", const char* window = "overlay-main") {
        return parsed(call(fmt::format("overlay_{}_main_window_bounds", what), arguments, window));
    }

    TaskPool steady{clock};
    overlays::WindowMemoryStore memories{settings, steady};
    overlays::WindowFactory factory{context, {.is_launcher_active = [] { return false; }}};
};

TEST_F(MainOverlayBounds, ThePageMovesItsWindowWithinLimits) {
    const double width = answer("get")["bounds"]["width"].as_f64().value();
    // Each value is judged on its own: x is limited to 8, y is taken as it is, the width is text
    // and so leaves the old one, and the height is raised to the least of 620.
    const Json moved = answer("update", R"({"payload":{"x":-5000,"y":20,"width":"9","height":1}})");
    EXPECT_EQ(moved["bounds"], overlays::rect_json({8, 20, width, 620}));
    EXPECT_EQ(moved["saved"], Json(true));
    EXPECT_EQ(application.window("overlay-main")->outer_position().value().y, 20);
    EXPECT_EQ(answer("get", "{}", "main").to_text(), R"({"error":"overlay_main_only","success":false})");

    // During a match on this map the bounds can still be read, but the page may no longer set
    // them.
    state.inner.lock()->map_id = 11;
    set_phase("InProgress");
    EXPECT_EQ(answer("get")["mode"], "Game");
    EXPECT_EQ(call("overlay_update_main_window_bounds", R"({"payload":{}})", "overlay-main"),
              "workspace_canvas_managed");
}

TEST_F(MainOverlayBounds, AResetForgetsAllPlacesOfTheUser) {
    overlays::persist_rift_pregame_placement(settings, true);
    overlays::set_pregame_layout(state, {PregameLayout::Mode::docked, PregameLayout::View::full});
    // This place is stored with the viewport it was measured in. A reset has to drop that viewport
    // too, or the default place would be scaled as if it were the old one.
    memories.remember_window_geometry_with_viewport("overlay-main:mayhem:ingame", {1, 2, 300, 200}, {0, 0, 800, 600});
    for (const char* moved : {"overlay-lane", "overlay-economy", "overlay-draft-team"})
        memories.remember_window_geometry(moved, {1, 2, 300, 200});
    settings.commit_setting_value("bpPoolQueuePosition", Json::object({{"x", 1}, {"y", 2}})).value();
    set_phase("ChampSelect");

    const Json reset = answer("reset", "{}", "main");
    // The reset covers the plain key and both modes in both phases, not just the phase that the
    // client is in.
    EXPECT_EQ(reset["resetKeys"].to_text(),
              R"(["overlay-main","overlay-main:rift:champselect","overlay-main:rift:ingame",)"
              R"("overlay-main:mayhem:champselect","overlay-main:mayhem:ingame"])");
    EXPECT_EQ(settings.document()["riftPregameManualPlacement"], Json(false));
    for (const char* moved : {"overlay-lane", "overlay-economy", "overlay-draft-team"})
        EXPECT_FALSE(memories.cached_window_memory(moved)) << moved;
    EXPECT_TRUE(settings.document()["bpPoolQueuePosition"].is_null());
    EXPECT_EQ(state.area<overlays::OverlayState>().lock()->pregame_layout,
              (PregameLayout{PregameLayout::Mode::floating, PregameLayout::View::full}));
    const overlays::Monitors monitors = overlays::current_monitors();
    const overlays::LogicalRect area = overlays::primary_monitor_workspace_rect(monitors);
    // The plain key gets the default place, limited as for an unknown phase, even though the phase
    // is ChampSelect at the moment.
    EXPECT_EQ(memories.cached_window_memory("overlay-main"),
              overlays::clamp_overlay_main_bounds(monitors, GamePhase::unknown, false,
                                                  overlays::default_overlay_panel_rect(area, "overlay-main")));
    // The mayhem key may hold a new place but not the user's old one.
    EXPECT_NE(memories.cached_window_memory("overlay-main:mayhem:ingame"), (LogicalRect{1, 2, 300, 200}));
    EXPECT_EQ(memories.reference_viewport("overlay-main:mayhem:ingame"), std::nullopt);
}

TEST_F(MainOverlayBounds, AResetOnAFullDiskLeavesAllAsItIs) {
    overlays::persist_rift_pregame_placement(settings, true);
    settings.commit_setting_value("windowMemories", parsed(R"({"overlay-lane": {"x": 1}})")).value();
    {
        // The disk is full just within this block, so the settings above were still saved
        // normally.
        const test::FullDisk full;
        EXPECT_TRUE(call("overlay_reset_main_window_bounds", "{}", "main").contains("settings.json"));
    }
    // The failed save must not leave the change in memory either, or the settings in use would
    // differ from those on disk.
    EXPECT_EQ(settings.document()["riftPregameManualPlacement"], Json(true));
}

}
}
