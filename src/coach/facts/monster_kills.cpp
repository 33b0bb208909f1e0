/*
 * Counts the great monsters' kills in one pass over a match's events and derives from the totals
 * when the dragon and the baron come next. The members use only what that pass stored.
 */
#include "coach/facts/monster_kills.hpp"
#include <algorithm>

namespace tarnivel::coach {

namespace {

using namespace great_monsters;

double next_time(const Coming& monster, std::optional<double> killed) {
    return killed ? *killed + monster.returns : monster.appears;
}

}

MonsterKills monster_kills(const LiveMatch& match) {
    using enum LiveEvent::Kind;
    MonsterKills kills;
    for (const LiveEvent& event : match.events) {
        // Later entries overwrite earlier ones, so the events have to be in order of time.
        if (event.kind == baron_killed) kills.baron = event.time;
        kills.barons += event.kind == baron_killed;
        kills.heralds += event.kind == herald_killed;
        kills.grubs += event.kind == grub_killed;
        if (event.kind != dragon_killed) continue;
        kills.dragon = event.time;
        const LivePlayer* killer = match.at(event.killer);
        const Team team = killer ? killer->team : Team::unknown;
        // A dragon of which it isn't known whether it was an elder counts as a plain one.
        MonsterKills::OfTeams& dragons = event.is_elder == true ? kills.elders : kills.dragons;
        ++(team == Team::order ? dragons.order : team == Team::chaos ? dragons.chaos : dragons.nobody);
    }
    return kills;
}

bool MonsterKills::brings_elder() const { return elders.all() > 0 || dragons.most() >= dragons_for_soul; }

// If the leading team is one short of the soul, a single dragon of nobody is enough.
bool MonsterKills::may_bring_elder() const {
    return !brings_elder() && dragons.nobody > 0 && dragons.most() + dragons.nobody >= dragons_for_soul;
}

// The elder's interval needs a last kill to count from; without one the first appearance holds.
double MonsterKills::next_dragon() const {
    return dragon && brings_elder() ? *dragon + elder.returns : next_time(great_monsters::dragon, dragon);
}

double MonsterKills::next_baron() const { return next_time(great_monsters::baron, baron); }

ObjectiveCounters MonsterKills::counters(Team own) const {
    const Team other = other_team(own);
    // Elder dragons are included here, and the total can exceed both sides' sum by those of
    // nobody.
    return {.dragon_kills = dragons.all() + elders.all(),
            .ally_dragon_kills = dragons.of(own) + elders.of(own),
            .enemy_dragon_kills = dragons.of(other) + elders.of(other),
            .baron_kills = barons,
            .herald_kills = heralds,
            .void_monster_kills = grubs};
}

}
