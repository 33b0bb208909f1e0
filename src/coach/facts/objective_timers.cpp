#include "coach/facts/objective_timers.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include <string>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"
#include "base/game/player_names.hpp"
#include "coach/facts/monster_kills.hpp"

namespace tarnivel::coach {

namespace {

// Where the game leaves the map out, it is believed to be the usual one.
bool has_great_monsters(const Json& snapshot) {
    return snapshot["gameData"]["mapNumber"].as_i64().value_or(summoners_rift) == summoners_rift;
}

MonsterKills monster_kills(const Json& snapshot) {
    MonsterKills kills;
    std::set<std::string> seen;
    const auto players = snapshot_all_players(snapshot);
    for (const Json& event : snapshot_events(snapshot)) {
        const auto time = event["EventTime"].as_f64();
        const std::string_view name = text_of(event["EventName"]);
        const bool counts = time && std::isfinite(*time) &&
                            one_of(name, {"BaronKill", "DragonKill", "HordeKill", "VoidgrubKill", "VoidMonsterKill",
                                          "HeraldKill", "RiftHeraldKill"});
        if (!counts || !seen.insert(fmt::format("{}:{}:{}:{}", name, event["EventID"].to_text(), *time,
                                                event["KillerName"].to_text()))
                            .second)
            continue;
        const Json* killer = find_player_by_name(text_of(event["KillerName"]), players);
        kills.add(event, *time, killer ? text_of((*killer)["team"]) : "");
    }
    return kills;
}

}

const ObjectiveTimer* ObjectiveTimerSet::find(std::string_view name, double game_time) const {
    if (name != "next") {
        const auto found = std::ranges::find_if(timers, [&](const ObjectiveTimer& timer) {
            return timer.objective == name || (name == "dragon" && timer.objective == "elder");
        });
        return found == timers.end() ? nullptr : &*found;
    }
    // What hasn't appeared yet comes before what is there already.
    const auto rank = [&](const ObjectiveTimer& timer) {
        return std::tuple(timer.is_gone, timer.spawns_at <= game_time, timer.spawns_at);
    };
    const auto next = std::ranges::min_element(timers, {}, rank);
    return next == timers.end() || next->is_gone ? nullptr : &*next;
}

ObjectiveTimerSet objective_timers(const Json& snapshot, const Json& player, double game_time) {
    constexpr double grubs_leave = 885, herald_leaves = 1185;
    if (!has_great_monsters(snapshot)) return {};
    const MonsterKills kills = monster_kills(snapshot);
    const int own = kills.dragons_of(text_of(player["team"]));
    const int known = kills.dragons_of_order + kills.dragons_of_chaos;
    return {
        .timers = {{kills.brings_elder() ? "elder" : "dragon", kills.next_dragon()},
                   {"grubs", 480, grubs_leave, kills.are_grubs_gone() || game_time >= grubs_leave},
                   {"herald", 900, herald_leaves, kills.herald || game_time >= herald_leaves},
                   {"baron", kills.next_baron()}},
        .own_dragons = own,
        .enemy_dragons = known - own,
        .dragons = known + kills.dragons_of_nobody,
        .is_dragon_uncertain = kills.may_bring_elder(),
    };
}

std::vector<std::string_view> objective_timer_entries(const Json& snapshot, std::span<const std::string_view> kinds) {
    constexpr double soon = 90;
    const auto game_time = snapshot_game_time(snapshot);
    if (!game_time || !std::isfinite(*game_time)) return {};
    const ObjectiveTimerSet set = objective_timers(snapshot, active_player_json(snapshot), *game_time);
    const auto is_watched = [&](std::string_view name) { return std::ranges::find(kinds, name) != kinds.end(); };

    std::vector<std::string_view> entries;
    for (const auto& [name, watched] : {std::pair("dragon", is_watched("dragon") || is_watched("elder")),
                                        {"baron", is_watched("baron")},
                                        {"grubs", is_watched("voidgrubs")},
                                        {"herald", is_watched("herald")}}) {
        const ObjectiveTimer* timer = watched ? set.find(name, *game_time) : nullptr;
        if (!timer || timer->is_gone || (set.is_dragon_uncertain && std::string_view(name) == "dragon")) continue;
        const double lead = timer->spawns_at - *game_time;
        if (lead > 0 && lead <= soon) entries.emplace_back(name);
    }
    return entries;
}

}
