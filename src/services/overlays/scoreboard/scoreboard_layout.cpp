/*
 * Works out from the game's size and HUD settings where the five rows lie, and answers from that
 * which row a point hits and what the page should draw. Both use the same rows, so a change to the
 * numbers moves the hit areas and the drawn boxes together. A size that `is_game_size` refuses
 * gives no rows, no hit, no anchor and null for the page; only the click tolerance then has a
 * fixed value.
 */
#include "services/overlays/scoreboard/scoreboard_layout.hpp"
#include <algorithm>
#include <cmath>
#include "base/game/roles.hpp"
#include "services/lcu/game_hud_regions.hpp"

namespace tarnivel::overlays {

namespace {

constexpr double designed_height = 1080, row_height = 56;

// A scale of 0 gives 0.72, 0.5 gives 0.86 and 1 gives 1; settings beyond that range are held to
// its ends.
double hud_factor(const lcu::GameHudSettings& hud) { return 0.72 + 0.28 * std::clamp(hud.globalScale, 0.0, 1.0); }

}

std::optional<ScoreboardRows> scoreboard_flash_rows(const Bounds& client, const lcu::GameHudSettings& hud) {
    if (!lcu::is_game_size(client)) return {};
    // At 1920 × 1080 and full scale `unit` is 1: the first row has its middle at 1008, 380.16 and
    // reaches from 984 to 1032 across. The next is 56 lower.
    const double unit = client.height / designed_height * hud_factor(hud), half = 24 * unit;
    const double x = client.x + 0.5 * client.width + (hud.mirrorScoreboardLayout ? 432 : 48) * unit;
    // The starting height depends on the window alone; the HUD's scale changes the size of the
    // rows and the steps between them.
    double y = client.y + 0.352 * client.height;
    ScoreboardRows rows;
    for (ScoreboardBox& row : rows) {
        row = {x - half, y - half, x + half, y + half};
        y += row_height * unit;
    }
    return rows;
}

std::optional<int> scoreboard_row_at(const Bounds& client, const lcu::GameHudSettings& hud, int x, int y) {
    const auto rows = scoreboard_flash_rows(client, hud);
    if (!rows) return {};
    const auto* found = std::ranges::find_if(*rows, [&](const ScoreboardBox& row) {
        // Edges belong to the row. Rows are 48 units high and 56 apart, so a point in the gap of 8
        // hits none.
        return x >= row.left && x <= row.right && y >= row.top && y <= row.bottom;
    });
    return found == rows->end() ? std::nullopt : std::optional(static_cast<int>(found - rows->begin()));
}

int scoreboard_click_tolerance(const Bounds& client, const lcu::GameHudSettings& hud) {
    constexpr int usual = 18;
    if (!lcu::is_game_size(client)) return usual;
    // At 1080 and full scale this is 23.52, rounded to 24: less than half the way to the next row,
    // so clicks on the middles of two rows stay two.
    const double reach = client.height / designed_height * row_height * hud_factor(hud) * 0.42;
    return static_cast<int>(std::lround(std::clamp(reach, 11.0, 24.0)));
}

std::optional<std::pair<double, double>> scoreboard_anchor_point(const Bounds& client, int x, int y) {
    if (!lcu::is_game_size(client)) return {};
    const std::pair part{static_cast<double>(x - client.x) / client.width,
                         static_cast<double>(y - client.y) / client.height};
    // A point outside the window gets no anchor; 1008 of 1920 becomes 0.525.
    const auto lies_within = [](double value) { return value >= 0 && value <= 1; };
    return lies_within(part.first) && lies_within(part.second) ? std::optional(part) : std::nullopt;
}

Json scoreboard_flash_hud_geometry(const Bounds& client, const Bounds& surface, double scale,
                                   const lcu::GameHudSettings& hud) {
    constexpr int largest = 16384;
    const auto rows = scoreboard_flash_rows(client, hud);
    // The range is asked for and then negated, so that a scale of NaN is refused too.
    if (!rows || !(scale >= 0.5 && scale <= 4) || surface.width <= 0 || surface.height <= 0 ||
        surface.width > largest || surface.height > largest)
        return {};
    Json boxes = Json::array();
    for (const MatchRole role : known_match_roles) {
        // The number of boxes made so far is the index of the next row. This relies on
        // `known_match_roles` going from top to bottom and naming no more than five.
        const ScoreboardBox& row = (*rows)[boxes.size()];
        // From screen pixels to the page's: a left edge at 984, on a surface at 0 with scale 1.5,
        // becomes 656.
        boxes.push(Json::object({{"role", match_role_label(role)},
                                 {"left", (row.left - surface.x) / scale},
                                 {"top", (row.top - surface.y) / scale},
                                 {"width", (row.right - row.left) / scale},
                                 {"height", (row.bottom - row.top) / scale}}));
    }
    return Json::object({{"schemaVersion", "scoreboard_flash_hud_v1"},
                         {"clientRect", Json::array({(client.x - surface.x) / scale, (client.y - surface.y) / scale,
                                                     client.width / scale, client.height / scale})},
                         {"viewport", Json::array({surface.width / scale, surface.height / scale})},
                         {"dpi", scale},
                         {"hudScale", hud.globalScale},
                         {"mirrorScoreboard", hud.mirrorScoreboardLayout},
                         {"rows", std::move(boxes)}});
}

}
