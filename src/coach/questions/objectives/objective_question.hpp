#pragma once
#include <optional>
#include <string_view>
#include <utility>
#include "base/game/great_monsters.hpp"
#include "coach/facts/arrivals.hpp"
#include "coach/facts/fight_odds.hpp"

namespace tarnivel::coach {

// All that the answer to "can we take it?" rests on. Times are seconds from now, but for the game's own.
struct ObjectiveQuestion {
    std::string_view objective;  // "dragon", "elder", "grubs", "herald" or "baron"
    std::string_view locale;
    std::optional<double> eta;        // while it hasn't appeared
    std::optional<double> leaves_at;  // game time
    bool is_gone = false;
    double game_time = 0;
    ArrivalModel arrival;
    FightOdds odds;  // of those who can be there
    std::optional<double> gold;
    int own_dragons = 0, enemy_dragons = 0;
    std::optional<std::pair<std::string_view, double>> elsewhere = {};  // what appears next on the map's other half
    bool jungler_is_here = false, jungler_is_elsewhere = false;         // the enemy's, seen just now
    bool lanes_are_pinned = false, lanes_are_pushed = false;            // the middle one and the nearer one
    bool may_gank_first = false, may_push_first = false;
    bool has_herald_target = true;  // a lane in which the Herald could ram a turret

    double ends() const { return arrival.begins + arrival.lasts; }
    bool is_lower() const { return objective == "dragon" || objective == "elder"; }  // on the dragon's half
    bool has_left() const { return is_gone || (leaves_at && *leaves_at <= game_time); }
    bool is_baron() const { return objective == "baron"; }

    std::size_t sure_allies() const { return arrival.allies.size(); }
    std::size_t most_enemies() const { return arrival.possible_enemies.size(); }
    std::size_t estimated_allies() const;  // with those who probably make it
    std::size_t missing_allies() const { return most_enemies() > sure_allies() ? most_enemies() - sure_allies() : 0; }

    bool is_critical() const;  // an elder dragon, or one that decides about a soul
    bool gives_them_soul() const { return objective == "dragon" && enemy_dragons >= great_monsters::soul_point; }
    bool can_contest_critical() const;

    const ArrivalRow* own_jungler() const { return row_of(arrival.own_jungler); }
    const ArrivalRow* enemy_jungler() const { return row_of(arrival.enemy_jungler); }

private:
    const ArrivalRow* row_of(const std::optional<std::size_t>& index) const {
        return index ? arrival.row_of(*index) : nullptr;
    }
};

bool is_listed(const std::vector<std::size_t>& indices, const ArrivalRow& row);
// With what may be wrong about the place where an ally was seen
std::optional<double> latest_arrival(const ArrivalRow& row);
std::optional<double> earliest_arrival(const ArrivalRow& row);

}
