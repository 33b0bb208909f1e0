#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

// When the great monsters appear, by the match's own events. Times are game seconds.
namespace tarnivel::coach {

struct ObjectiveTimer {
    std::string_view objective;  // "dragon", "elder", "grubs", "herald" or "baron"
    double spawns_at = 0;
    std::optional<double> available_until = {};
    bool is_gone = false;  // and won't come again in this match

    bool is_there(double game_time) const { return !is_gone && spawns_at <= game_time; }
};

struct ObjectiveTimerSet {
    std::vector<ObjectiveTimer> timers;  // the dragon's, the grubs', the herald's and the baron's; other maps have none
    int own_dragons = 0, enemy_dragons = 0,
        dragons = 0;                   // without elder dragons; all of them have those of nobody, too
    bool is_dragon_uncertain = false;  // whose some were isn't known, and the next one could be an elder dragon

    // By name, or "next" for the one that appears next. None for anything else.
    const ObjectiveTimer* find(std::string_view name, double game_time) const;
};
ObjectiveTimerSet objective_timers(const LiveMatch& match, double game_time);

// The great monsters among these kinds that appear within a minute and a half. There the grubs are "voidgrubs".
std::vector<std::string_view> objective_timer_entries(const LiveMatch& match, std::span<const std::string_view> kinds);

}
