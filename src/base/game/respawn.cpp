/*
 * Estimates a respawn time as a base by level times one plus a growth by game time, both taken
 * from game/death_timer.json. The public method first turns away versions, queues, levels and
 * times outside the covered ranges, so the table is indexed only with a level it holds.
 */
#include "base/game/respawn.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/resources.hpp"
#include "base/game/game_patch.hpp"
#include "base/game/match_queues.hpp"

namespace tarnivel {

namespace {

constexpr GamePatch first_patch{14, 16}, last_patch{16, 21};

const Json& death_timer() {
    static const Json timer = json_resource("game/death_timer.json");
    return timer;
}

// Deaths become longer with every half minute.
double growth_at(double game_time) {
    double growth = 0;
    for (const Json& stretch : death_timer()["growth"].items()) {
        const double after = stretch["after"].as_f64().value(), until = stretch["until"].as_f64().value();
        // A half minute counts in full once it begins: 31 seconds into a stretch give ceil(31 /
        // 30) = 2 steps. The max keeps a stretch that hasn't begun at 0.
        const double half_minutes = std::ceil(std::max(std::min(game_time, until) - after, 0.0) / 30);
        growth += half_minutes * stretch["eachHalfMinute"].as_f64().value();
    }
    return std::min(growth, death_timer()["mostGrowth"].as_f64().value());
}

}

std::optional<double> respawn_formula_seconds(Death death, std::string_view client_version, std::uint64_t queue_id) {
    const auto patch = game_patch(client_version);
    const Json& by_level = death_timer()["secondsByLevel"];
    if (!patch || *patch < first_patch || *patch > last_patch ||
        !has_queue(known_respawn_queues, static_cast<std::int64_t>(queue_id)) || death.level < 1 ||
        death.level > by_level.size() || !std::isfinite(death.game_time) || death.game_time < 0)
        return {};
    return by_level[death.level - 1].as_f64().value() * (1 + growth_at(death.game_time));
}

}
