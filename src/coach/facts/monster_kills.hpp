#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What a match's events say of its great monsters. Who adds them sees to it that each one counts once.
struct MonsterKills {
    std::optional<double> baron, dragon;  // game time of the latest
    int grubs = 0;
    bool herald = false, elder = false;
    int dragons_of_order = 0, dragons_of_chaos = 0, dragons_of_nobody = 0;  // without elder dragons

    // The killers' team is "ORDER" or "CHAOS"; empty when that can't be told.
    void add(const Json& event, double time, std::string_view killers);

    int dragons_of(std::string_view team) const {
        return team == "ORDER" ? dragons_of_order : team == "CHAOS" ? dragons_of_chaos : 0;
    }
    bool are_grubs_gone() const { return grubs >= 3; }
    bool brings_elder() const;     // the next dragon is one, by what is known
    bool may_bring_elder() const;  // it would be one if the dragons of nobody were those of one team
    double next_dragon() const;
    double next_baron() const { return baron ? *baron + 360 : 1200; }
};

}
