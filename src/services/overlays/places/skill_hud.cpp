/*
 * Converts the windows of the game and the overlay from screen pixels into the overlay page's own
 * pixels and packs them with the scales as JSON. The sizes and scales are checked first, and one
 * that is out of range makes the whole result null.
 */
#include "services/overlays/places/skill_hud.hpp"
#include <algorithm>
#include "services/overlays/places/build_layout.hpp"

namespace tarnivel::overlays {

Json own_skill_hud_geometry(const Bounds& game, const Bounds& overlay, double dpi, double hud_scale) {
    constexpr int largest = 16384;
    // A NaN fails these comparisons too, and the lower limit on `dpi` keeps the divisions below
    // away from zero.
    const bool has_scales = dpi >= 0.5 && dpi <= 4 && hud_scale >= 0 && hud_scale <= 1;
    const bool has_sizes = game.width >= 320 && game.height >= 240 && overlay.width > 0 && overlay.height > 0;
    if (!has_scales || !has_sizes || std::max({game.width, game.height, overlay.width, overlay.height}) > largest)
        return {};
    // The game's corner is taken relative to the overlay's, so it can be negative: a game 100
    // pixels right of the overlay is at 80 with a `dpi` of 1.25.
    return Json::object({{"schemaVersion", "own_skill_hud_v1"},
                         {"anchorMethod", "estimated_fixed_hud"},
                         {"clientRect", Json::array({(game.x - overlay.x) / dpi, (game.y - overlay.y) / dpi,
                                                     game.width / dpi, game.height / dpi})},
                         {"viewport", Json::array({overlay.width / dpi, overlay.height / dpi})},
                         {"dpi", dpi},
                         {"hudScale", hud_scale},
                         {"referenceScale", hud_factor(hud_scale, game.height) / dpi},
                         {"automaticSpeech", false},
                         {"grantsActionPermission", false}});
}

}
