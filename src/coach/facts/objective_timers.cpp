/*
 * Turns a match's kill totals into a timer for each great monster and picks from them by name, by
 * what comes next, or by what appears soon. Nothing is kept between calls: objective_timers counts
 * the events anew, and objective_timer_entries builds on it.
 */
#include "coach/facts/objective_timers.hpp"
#include <algorithm>
#include "base/game/great_monsters.hpp"
#include "coach/facts/monster_kills.hpp"

namespace tarnivel::coach {

const ObjectiveTimer* ObjectiveTimerSet::find(std::string_view name, double game_time) const {
    // The dragon's timer is named "elder" once the next one is an elder, and "dragon" still finds
    // it then. "elder" finds nothing before that.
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
    // False sorts before true, so monsters that are gone come last. At 1000, a baron due at 1200
    // comes before a dragon there since 900.
    const auto next = std::ranges::min_element(timers, {}, rank);
    return next == timers.end() || next->is_gone ? nullptr : &*next;
}

ObjectiveTimerSet objective_timers(const LiveMatch& match, double game_time) {
    using great_monsters::grubs, great_monsters::herald;
    // Where the game leaves the map out, it is believed to be the usual one.
    if (match.map.value_or(GameMap::rift) != GameMap::rift) return {};
    const MonsterKills kills = monster_kills(match);
    const int own = kills.dragons.of(match.own_team);
    return {
        .timers = {{kills.brings_elder() ? "elder" : "dragon", kills.next_dragon()},
                   {"grubs", grubs.appears, grubs.leaves, kills.are_grubs_gone() || game_time >= grubs.leaves},
                   {"herald", herald.appears, herald.leaves, kills.heralds > 0 || game_time >= herald.leaves},
                   {"baron", kills.next_baron()}},
        .own_dragons = own,
        .enemy_dragons = kills.dragons.order + kills.dragons.chaos - own,
        .dragons = kills.dragons.all(),
        .is_dragon_uncertain = kills.may_bring_elder(),
    };
}

std::vector<std::string_view> objective_timer_entries(const LiveMatch& match, std::span<const std::string_view> kinds) {
    constexpr double soon = 90;
    if (!match.game_time) return {};
    const double game_time = *match.game_time;
    const ObjectiveTimerSet set = objective_timers(match, game_time);
    const auto is_watched = [&](std::string_view name) { return std::ranges::find(kinds, name) != kinds.end(); };

    std::vector<std::string_view> entries;
    // Watching either dragon kind gives the entry "dragon", even when an elder is next.
    for (const auto& [name, watched] : {std::pair("dragon", is_watched("dragon") || is_watched("elder")),
                                        {"baron", is_watched("baron")},
                                        {"grubs", is_watched("voidgrubs")},
                                        {"herald", is_watched("herald")}}) {
        const ObjectiveTimer* timer = watched ? set.find(name, game_time) : nullptr;
        // An uncertain dragon is left out because its time can depend on which kind it is.
        if (!timer || timer->is_gone || (set.is_dragon_uncertain && std::string_view(name) == "dragon")) continue;
        const double lead = timer->spawns_at - game_time;
        // A monster due at 1200 is listed from 1110 until just before 1200; one already there
        // isn't.
        if (lead > 0 && lead <= soon) entries.emplace_back(name);
    }
    return entries;
}

}
