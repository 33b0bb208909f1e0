#pragma once
#include <optional>
#include "base/game/great_monsters.hpp"
#include "base/game/live_match.hpp"
#include "coach/context/objective_evidence.hpp"

namespace tarnivel::coach {

// What a match's events say of its great monsters
struct MonsterKills {
    struct OfTeams {
        int order = 0, chaos = 0, nobody = 0;

        int of(Team team) const { return team == Team::order ? order : team == Team::chaos ? chaos : 0; }
        int most() const { return std::max(order, chaos); }  // of one team
        int all() const { return order + chaos + nobody; }
    };
    std::optional<double> baron, dragon;  // game time of the latest
    OfTeams dragons, elders;              // an elder dragon is no dragon here
    int barons = 0, heralds = 0, grubs = 0;

    bool are_grubs_gone() const { return grubs >= great_monsters::all_grubs; }
    bool brings_elder() const;     // the next dragon is one, by what is known
    bool may_bring_elder() const;  // it would be one if the dragons of nobody were those of one team
    double next_dragon() const;
    double next_baron() const;
    ObjectiveCounters counters(Team own) const;
};
MonsterKills monster_kills(const LiveMatch& match);

}
