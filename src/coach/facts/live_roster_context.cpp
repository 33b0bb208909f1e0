/*
 * Goes through the match's events once, counting the kills of each great monster and keeping the
 * time of the last. The time of the next dragon and the counters are derived from these totals on
 * demand.
 */
#include "coach/facts/live_roster_context.hpp"
#include <algorithm>

namespace tarnivel::coach {

namespace {

// Points into the context, so that the caller updates it in place; null sorts out the other
// events.
LiveRosterContext::Kills* kills_of(LiveRosterContext& context, LiveEvent::Kind event) {
    using enum LiveEvent::Kind;
    if (event == dragon_killed) return &context.dragons;
    if (event == baron_killed) return &context.barons;
    if (event == herald_killed) return &context.heralds;
    return event == grub_killed ? &context.grubs : nullptr;
}

}

double LiveRosterContext::next_dragon_sec() const {
    constexpr std::uint64_t soul = 4;
    constexpr double first = 300, usual = 300, elder = 360;
    if (!dragons.last) return first;
    // The longer wait needs four kills by one side: after a last kill at 1500, 4 to 1 gives 1860
    // but 3 to 3 gives 1800.
    return *dragons.last + (std::max(own_dragons, other_dragons) >= soul ? elder : usual);
}

ObjectiveCounters LiveRosterContext::counters() const {
    auto number = [](std::uint64_t count) { return static_cast<std::int64_t>(count); };
    return {.dragon_kills = number(dragons.count),
            .ally_dragon_kills = number(own_dragons),
            .enemy_dragon_kills = number(other_dragons),
            .baron_kills = number(barons.count),
            .herald_kills = number(heralds.count),
            .void_monster_kills = number(grubs.count)};
}

LiveRosterContext build_live_roster_context(const LiveMatch& match) {
    LiveRosterContext context;
    for (const LiveEvent& event : match.events) {
        LiveRosterContext::Kills* kills = kills_of(context, event.kind);
        if (!kills) continue;
        ++kills->count;
        // The last event in the list wins, so the events must come in order of time.
        kills->last = event.time;
        const LivePlayer* killer = match.at(event.killer);
        // The total has already risen here, so it can exceed both sides' dragons together when the
        // killer isn't found.
        if (kills != &context.dragons || !killer) continue;
        context.own_dragons += match.is_ally(*killer);
        context.other_dragons += match.is_enemy(*killer);
    }
    return context;
}

}
