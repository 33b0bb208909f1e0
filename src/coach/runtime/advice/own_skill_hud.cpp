/*
 * Gathers the bounds of the game window, the overlay's own rectangle and scale and the game's
 * interface scale, and turns them into one geometry; a single missing value gives null instead of
 * a guessed place.
 */
#include "coach/runtime/advice/own_skill_hud.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/game_window.hpp"
#include "services/lcu/game_hud_settings.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/places/skill_hud.hpp"

namespace tarnivel::coach {

Json own_skill_hud_placement(const CoachServices& services) {
    const auto game = bridge::tracked_window(services.bridge);
    if (!game || game->degraded_process_lookup || !bridge::is_league_game_process(services.bridge)) return {};
    const auto overlay = services.application.window(overlays::main_overlay);
    // A query that fails counts against the overlay: unknown visibility is taken as hidden, an
    // unknown minimised state as minimised.
    if (!overlay || !overlay->is_visible().value_or(false) || overlay->is_minimised().value_or(true)) return {};
    const auto position = overlay->outer_position();
    const auto size = overlay->inner_size();
    const auto scale = overlay->scale();
    const auto hud_scale = lcu::trusted_hud_scale(services.bridge);
    if (!position || !size || !scale || !hud_scale) return {};
    return overlays::own_skill_hud_geometry(game->bounds, {position->x, position->y, size->width, size->height}, *scale,
                                            *hud_scale);
}

}
