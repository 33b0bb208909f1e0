#pragma once
#include <optional>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// What a match's events say of its great monsters
struct MonsterKills {
    std::optional<double> baron, dragon;  // game time of the latest
    int grubs = 0;
    bool herald = false, elder = false;
    int dragons_of_order = 0, dragons_of_chaos = 0, dragons_of_nobody = 0;  // without elder dragons

    int dragons_of(Team team) const {
        return team == Team::order ? dragons_of_order : team == Team::chaos ? dragons_of_chaos : 0;
    }
    bool are_grubs_gone() const { return grubs >= 3; }
    bool brings_elder() const;     // the next dragon is one, by what is known
    bool may_bring_elder() const;  // it would be one if the dragons of nobody were those of one team
    double next_dragon() const;
    double next_baron() const { return baron ? *baron + 360 : 1200; }
};
MonsterKills monster_kills(const LiveMatch& match);

}
