/*
 * Registers the commands with which draft pages steer their own windows: docking, height, folding,
 * hiding, dragging and the jump to the main window. The handlers written out as functions check
 * the calling window before they change anything, so a refused call leaves no trace. They keep no
 * state of their own: what must outlast a call goes to the bridge, such as the text height in
 * OverlayState. Failures travel back through TRY as the command's error.
 */
#include "commands/overlay/pregame.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/record_reader.hpp"
#include "services/bridge/bridge.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/draft/draft_panels.hpp"
#include "services/overlays/draft/pregame_gestures.hpp"
#include "services/overlays/orchestrator/overlay_shortcuts.hpp"
#include "services/overlays/places/panel_rects.hpp"
#include "services/overlays/places/pregame_layout.hpp"
#include "services/overlays/places/pregame_rects.hpp"
#include "services/overlays/windows/window_placement.hpp"
#include "services/settings/pregame_scale.hpp"

namespace tarnivel::commands {

namespace {

using overlays::LogicalRect, overlays::PregameLayout;

// The bound is inclusive: 10000 passes and 10001 is refused. Zero is refused separately where the
// id is checked.
constexpr std::uint32_t largest_champion_id = 10000;

// The index found here is used as a value elsewhere, so the order of the list matters: the third
// name gives 2. An unknown name gives nothing.
std::optional<int> place_of(const auto& names, std::string_view name) {
    const auto found = std::ranges::find(names, name);
    if (found == std::end(names)) return {};
    return static_cast<int>(found - std::begin(names));
}

Json succeeded() { return Json::object({{"success", true}}); }

// A `panel` given as text decides alone: if its name is unknown the result is empty, and
// `teammates` isn't looked at any more.
std::optional<int> panel_to_drag(const CommandCall& call) {
    if (const auto panel = call["panel"].as_text()) return place_of(overlays::draft_panel_ids, *panel);
    if (call["teammates"].as_bool() == true) return place_of(overlays::draft_panel_ids, "draft_team");
    return {};
}

// Judged by the size that the window has at this moment, not by a remembered mode. A window whose
// rectangle can't be read doesn't count as a rail.
bool is_rail(const WebWindow& window) {
    const auto rect = overlays::window_logical_rect(window);
    return rect && overlays::is_compact_panel_size(rect->width, rect->height);
}

// The answer tells the `docked` that was applied, which can be false though the page asked for
// true; the page has to follow the answer, not its own request.
Result<Json> set_pregame_layout(const bridge::ServiceContext& context, const CommandCall& call) {
    RecordReader read(call["payload"]);
    const std::string name = read.text("view");
    // Where the player has put the window himself, it doesn't go back to the client's side. A page may have forgotten
    // that: what it remembers is lost on a full disk.
    const bool docked = read.boolean("docked") && !overlays::rift_pregame_manual_placement(context.settings);
    const auto view = place_of(overlays::pregame_view_names, name);
    // The refusal is only noted in the reader. It is the TRY on the next line that returns, and so
    // `*view` further down is reached only with a value.
    if (!view) read.refuse("view");
    TRY(read.result());
    TRY(overlays::check_rift_pregame_caller(context, call.window));
    // The cast takes the index in pregame_view_names for the View itself, so a view added to one
    // must get the same place in the other.
    overlays::set_pregame_layout(context.bridge, {docked ? PregameLayout::Mode::docked : PregameLayout::Mode::floating,
                                                  static_cast<PregameLayout::View>(*view)});
    return Json::object({{"success", true}, {"view", name}, {"docked", docked}, {"rail", is_rail(call.window)}});
}

// Between two passes over the overlays the window follows its text, wherever it stands.
Result<Json> fit_pregame_text(const bridge::ServiceContext& context, const CommandCall& call) {
    const auto height = call["payload"]["height"].as_f64();
    // NaN and infinity are refused along with zero and negative heights, since the number is about
    // to become a window's size.
    if (!height || !std::isfinite(*height) || *height <= 0) return fail("invalid value for field `height`");
    TRY(overlays::check_rift_pregame_caller(context, call.window));
    // Remembered before the window is touched, and so even when no resize follows. The lock is
    // held for this statement only.
    context.bridge.area<overlays::OverlayState>().lock()->pregame_text_height = *height;
    const auto rect = overlays::window_logical_rect(call.window);
    // A rail keeps its size whatever its text needs. That is no failure, and the page is told of
    // success.
    if (!rect || is_rail(call.window)) return succeeded();
    const auto fitted = overlays::as_tall_as_text(*rect, height, settings::pregame_visual_scale(context.settings));
    TRY(call.window.set_size(LogicalSize{fitted.width, fitted.height}));
    return succeeded();
}

// Works on the lane window alone. A `folded` that is missing or isn't a boolean counts as
// unfolding.
Result<Json> fold_lanes(const bridge::ServiceContext& context, const CommandCall& call) {
    const auto rect = overlays::window_logical_rect(call.window);
    if (!rect || call.window.label() != "overlay-lane") return fail("unavailable");
    const LogicalRect area = overlays::game_monitor_work_area(context.bridge, overlays::current_monitors());
    const auto [x, y, width, height] = overlays::fold_lane_panel(*rect, area, call["folded"].as_bool().value_or(false));
    // The size goes first; if it can't be applied, the position stays as it was.
    TRY(overlays::apply_window_logical_size(context, call.window, {width, height}));
    TRY(overlays::apply_window_logical_position(context, call.window, {x, y}));
    return succeeded();
}

// `championId` may be missing or null, and the event then carries null. A value that isn't an
// unsigned number is refused as a field, while 0 or 10001 gets past the reader and fails later
// with its own error code.
Result<Json> open_live_workspace(const bridge::ServiceContext& context, const CommandCall& call,
                                 const std::function<Result<>()>& show_main_window) {
    RecordReader read(call["payload"]);
    const Json* const champion = read.find("championId");
    const bool has_champion = champion && !champion->is_null();
    const auto champion_id = has_champion ? champion->as_u64() : std::nullopt;
    if (has_champion && !champion_id) read.refuse("championId");
    TRY(read.result());
    // The draft panel stands in a window of its own and has its own check; calls from other
    // windows must pass the one for the pregame overlay.
    if (call.window.label() == "overlay-draft-bp")
        TRY(overlays::ensure_draft_panel_window(context, call.window));
    else
        TRY(overlays::check_rift_pregame_caller(context, call.window));
    if (champion_id && (*champion_id == 0 || *champion_id > largest_champion_id)) return fail("invalid_champion_id");

    // If the main window can't be shown, the command ends here and no event is sent.
    TRY(show_main_window());
    // Nanoseconds since the clock's epoch run to 19 digits, beyond the 2^53 up to which a
    // JavaScript number holds each integer exactly, so the id is sent as text.
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    bridge::emit_to_window(context.application, "main", "overlay-open-live-workspace",
                           Json::object({{"version", 1},
                                         {"requestId", std::to_string(std::chrono::nanoseconds(now).count())},
                                         {"championId", champion_id ? Json(*champion_id) : Json()}}));
    return succeeded();
}

}

// Each handler keeps its own copy of the context, because it runs long after this function has
// returned.
void add_pregame_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                          std::function<Result<>()> show_main_window) {
    registry.add("overlay_draft_panel_state", [context](CommandCall& call) {
        return overlays::overlay_draft_panel_state(context, call.window, call["request"]);
    });
    registry.add("overlay_set_pregame_layout",
                 [context](CommandCall& call) { return set_pregame_layout(context, call); });
    registry.add("overlay_fit_pregame_text", [context](CommandCall& call) { return fit_pregame_text(context, call); });
    registry.add("overlay_fold_lanes", [context](CommandCall& call) { return fold_lanes(context, call); });
    registry.add("overlay_close_for_draft", [context](CommandCall& call) -> Result<Json> {
        overlays::hide_by_hand(context, call.window.label(), true);
        return succeeded();
    });
    registry.add("overlay_begin_rift_pregame_drag", [context](CommandCall& call) -> Result<Json> {
        // With no panel named in the call, an empty index is passed on, and
        // begin_rift_pregame_drag has to tell the cases apart.
        TRY(overlays::begin_rift_pregame_drag(context, call.window, panel_to_drag(call)));
        return succeeded();
    });
    registry.add("overlay_begin_mayhem_pregame_gesture", [context](CommandCall& call) -> Result<Json> {
        TRY(overlays::begin_mayhem_pregame_gesture(context, call.window, call.text("gesture")));
        return succeeded();
    });
    registry.add("overlay_open_live_workspace",
                 [context, show_main_window = std::move(show_main_window)](CommandCall& call) {
                     return open_live_workspace(context, call, show_main_window);
                 });
}

}
