#pragma once
#include <array>
#include <optional>
#include <utility>
#include "base/core/json.hpp"
#include "platform/system/bounds.hpp"
#include "services/lcu/game_hud_settings.hpp"

// Where the game draws the enemies' spells on its scoreboard: five rows, from the top laner to the support. `client` is
// what the game draws in; points are those of the screen.
namespace tarnivel::overlays {

struct ScoreboardBox {
    double left, top, right, bottom;
};
using ScoreboardRows = std::array<ScoreboardBox, 5>;
std::optional<ScoreboardRows> scoreboard_flash_rows(const Bounds& client, const lcu::GameHudSettings& hud);
std::optional<int> scoreboard_row_at(const Bounds& client, const lcu::GameHudSettings& hud, int x, int y);

// Two clicks that are no further apart, in each direction, are one.
int scoreboard_click_tolerance(const Bounds& client, const lcu::GameHudSettings& hud);
// The point as a part of the game's width and height
std::optional<std::pair<double, double>> scoreboard_anchor_point(const Bounds& client, int x, int y);

// The same rows for the page of the main overlay, in its own pixels: "scoreboard_flash_hud_v1". Null when there are
// none.
Json scoreboard_flash_hud_geometry(const Bounds& client, const Bounds& surface, double scale,
                                   const lcu::GameHudSettings& hud);

}
