#include "base/game/respawn.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/game/game_patch.hpp"
#include "base/game/match_queues.hpp"

namespace tarnivel {

namespace {

constexpr GamePatch first_patch{14, 16}, last_patch{16, 21};

constexpr std::array<double, 18> base_seconds{10,   10, 12,   12, 14,   16, 20,   25, 28,
                                              32.5, 35, 37.5, 40, 42.5, 45, 47.5, 50, 52.5};

// Deaths become longer with every half minute.
struct Stretch {
    double after, until, base, each_half_minute;
};
constexpr Stretch stretches[] = {{900, 1800, 0, 0.00425}, {1800, 2700, 0.1275, 0.003}, {2700, 3300, 0.2175, 0.0145}};
constexpr double longest_stretch = 0.5;

double stretch_at(double game_time) {
    double factor = 0;
    for (const Stretch& stretch : stretches)
        if (game_time > stretch.after)
            factor = stretch.base +
                     std::ceil((std::min(game_time, stretch.until) - stretch.after) / 30) * stretch.each_half_minute;
    return std::min(factor, longest_stretch);
}

}

std::optional<double> respawn_formula_seconds(Death death, std::string_view client_version, std::uint64_t queue_id) {
    const auto patch = game_patch(client_version);
    if (!patch || *patch < first_patch || *patch > last_patch ||
        !has_queue(known_respawn_queues, static_cast<std::int64_t>(queue_id)) || death.level < 1 ||
        death.level > base_seconds.size() || !std::isfinite(death.game_time) || death.game_time < 0)
        return {};
    return base_seconds[death.level - 1] * (1 + stretch_at(death.game_time));
}

}
