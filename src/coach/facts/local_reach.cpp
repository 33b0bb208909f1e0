/*
 * Estimates who can get to a point in time by dividing distance by speed for each person in the
 * battlefield document. reach_of() collects those in reach and counts those without an estimate;
 * whoever is too late shows up in neither. The result points into the document, which has to
 * outlive it.
 */
#include "coach/facts/local_reach.hpp"
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/game/lane_paths.hpp"

namespace tarnivel::coach {

namespace {

std::optional<double> arrival_seconds(const Json& person, MapPoint target, MapPoint fountain) {
    const Json& spot = person["spot"];
    const auto speed = person["speed"].as_f64(), x = spot["x"].as_f64(), y = spot["y"].as_f64();
    if (!speed || !(*speed > 0)) return {};
    // A dead person starts from his fountain once he respawns: 10 s of waiting and 4000 units at
    // speed 400 make 20 s.
    if (text_of(spot["state"]) == "dead") {
        const auto respawn = spot["respawnS"].as_f64();
        return respawn ? std::optional(*respawn + distance(fountain, target) / *speed) : std::nullopt;
    }
    return x && y ? std::optional(distance({*x, *y}, target) / *speed) : std::nullopt;
}

Reach reach_of(const Json& people, MapPoint at, double longest, MapPoint fountain) {
    Reach reach;
    for (const Json& person : people.items()) {
        const auto seconds = arrival_seconds(person, at, fountain);
        reach.unknown += !seconds;
        if (seconds && *seconds <= longest) reach.near.push_back(&person);
    }
    return reach;
}

}

std::vector<std::size_t> Reach::places() const {
    std::vector<std::size_t> found;
    for (const Json* person : near)
        if (const auto index = (*person)["index"].as_u64()) found.push_back(*index);
    return found;
}

Reach enemies_in_reach(const Json& battlefield, MapPoint at, double seconds) {
    // Any team but ORDER, a missing one included, sends the enemies from ORDER's fountain.
    const bool is_order = text_of(battlefield["team"]) == "ORDER";
    return reach_of(battlefield["enemies"], at, seconds, team_fountain(is_order ? "CHAOS" : "ORDER"));
}
Reach allies_in_reach(const Json& battlefield, MapPoint at, double seconds) {
    return reach_of(battlefield["allies"], at, seconds, team_fountain(text_of(battlefield["team"])));
}

}
