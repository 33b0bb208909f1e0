#include "coach/facts/monster_kills.hpp"
#include <algorithm>

namespace tarnivel::coach {

namespace {

constexpr int soul = 4;  // so many dragons of one team

void add_dragon(MonsterKills& kills, const LiveEvent& event, const LivePlayer* killer) {
    kills.dragon = event.time;
    if (event.is_elder == true) {
        kills.elder = true;
        return;
    }
    const Team team = killer ? killer->team : Team::unknown;
    ++(team == Team::order   ? kills.dragons_of_order
       : team == Team::chaos ? kills.dragons_of_chaos
                             : kills.dragons_of_nobody);
}

}

MonsterKills monster_kills(const LiveMatch& match) {
    using enum LiveEvent::Kind;
    MonsterKills kills;
    for (const LiveEvent& event : match.events) {
        if (event.kind == baron_killed) kills.baron = event.time;
        if (event.kind == dragon_killed) add_dragon(kills, event, match.at(event.killer));
        kills.grubs += event.kind == grub_killed;
        kills.herald |= event.kind == herald_killed;
    }
    return kills;
}

bool MonsterKills::brings_elder() const { return elder || std::max(dragons_of_order, dragons_of_chaos) >= soul; }

bool MonsterKills::may_bring_elder() const {
    return !brings_elder() && dragons_of_nobody > 0 &&
           std::max(dragons_of_order, dragons_of_chaos) + dragons_of_nobody >= soul;
}

double MonsterKills::next_dragon() const { return dragon ? *dragon + (brings_elder() ? 360 : 300) : 300; }

}
