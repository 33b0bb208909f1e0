/*
 * Lets pages read, move and reset the rectangle of the main overlay's window. Reading and moving
 * are answered only to that window itself, while resetting takes no notice of the caller. The
 * overlay services do the placing, and their result is turned into one common JSON shape; their
 * failures are passed on as errors.
 */
#include "commands/overlay/main_overlay_bounds.hpp"
#include "base/game/game_phase.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/draft/pool_queue_window.hpp"
#include "services/overlays/windows/main_overlay_place.hpp"

namespace tarnivel::commands {

namespace {

// Without a value for saved, the reply has no such member, as when the bounds are merely read.
Json overlay_main_bounds_result(const overlays::MainOverlayPlace& place, std::optional<bool> saved = {}) {
    Json result = Json::object({{"success", true},
                                {"mode", is_loading_or_playing(place.phase) ? "Game" : "Client"},
                                {"phase", game_phase_label(place.phase)},
                                {"bounds", overlays::rect_json(place.rect)}});
    if (saved) result.set("saved", *saved);
    return result;
}

// The window asks about itself.
bool is_refused(const CommandCall& call) { return call.window.label() != overlays::main_overlay; }
// An ordinary result with success = false, not a command error, so the page must look at the
// member.
Json refusal() { return Json::object({{"success", false}, {"error", "overlay_main_only"}}); }

}

void add_main_overlay_bounds_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("overlay_get_main_window_bounds", [context](CommandCall& call) -> Result<Json> {
        if (is_refused(call)) return refusal();
        return overlay_main_bounds_result(TRY(overlays::main_overlay_place(context, call.window)));
    });
    registry.add("overlay_update_main_window_bounds", [context](CommandCall& call) -> Result<Json> {
        if (is_refused(call)) return refusal();
        const Json& wanted = call["payload"];
        // A coordinate that is no number arrives as an empty optional; what that means is left to
        // move_main_overlay.
        const auto moved = TRY(overlays::move_main_overlay(context, call.window,
                                                           {.x = wanted["x"].as_f64(),
                                                            .y = wanted["y"].as_f64(),
                                                            .width = wanted["width"].as_f64(),
                                                            .height = wanted["height"].as_f64()}));
        return overlay_main_bounds_result(moved.place, moved.saved);
    });
    registry.add("overlay_reset_main_window_bounds", [context](CommandCall&) -> Result<Json> {
        const auto reset = TRY(overlays::reset_main_overlay(context));
        // Runs only after the overlay was reset. If it fails, the caller gets an error although
        // the overlay's own reset has already been done.
        TRY(overlays::forget_pool_queue_position(context.settings));
        Json result = overlay_main_bounds_result(reset.place, true);
        Json scenes = Json::array();
        for (const std::string_view scene : reset.scenes) scenes.push(scene);
        result.set("resetKeys", std::move(scenes));
        return result;
    });
}

}
