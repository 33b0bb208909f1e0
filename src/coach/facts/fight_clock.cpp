/*
 * Gathers recent champion kills into fights and tells of the one going on, or nothing where the
 * kills leave doubt. update_fight_clock notes each kill once in memory.fights, with the place
 * where the victim was last seen; current_fight and fight_near build the fights anew from these
 * kills for the time asked. The sightings in memory must be up to date before update_fight_clock
 * runs, since a kill's place is not looked up again.
 */
#include "coach/facts/fight_clock.hpp"
#include <algorithm>
#include <cmath>
#include <vector>
#include "coach/facts/sightings.hpp"

namespace tarnivel::coach {

namespace {

constexpr double remembered = 120;  // kills, and a contradiction among them
// Between two kills of one fight. Of 158 kills near an earlier one, 99 came within 12 s and only 13 more within 18. Of
// those that followed each other so soon, only one lay 2,500 to 3,000 from the last.
constexpr double longest_pause = 15, farthest_apart = 3000;

std::optional<MapPoint> seen_before(const SightingsMemory& memory, const std::string& champion,
                                    FightKill::Victim victim, double time) {
    constexpr double ally_holds = 5, enemy_holds = 2;
    std::optional<MapPoint> at;
    if (victim == FightKill::Victim::ally) {
        const auto history = memory.anchors.ally_history.find(champion);
        if (history == memory.anchors.ally_history.end()) return at;
        // History runs from old to new, so the last sample that fits stays: for a death at 300
        // with samples at 296, 299 and 302 it is 299.
        for (const MapSample& sample : history->second)
            if (sample.time <= time && time - sample.time <= ally_holds) at = sample.at;
        return at;
    }
    const auto seen = memory.enemies.find(champion);
    // There is only one sighting of an enemy; if it is from after the kill, the place stays
    // unknown.
    if (seen != memory.enemies.end() && seen->second.game_time <= time && time - seen->second.game_time <= enemy_holds)
        at = seen->second.at;
    return at;
}

void drop_oldest(FightClock& clock) {
    // Events up to this time aren't taken again, and a fight that begins soon after it may have
    // lost its first kills.
    clock.dropped_until = clock.kills.front().time;
    clock.kills.pop_front();
}

class KillTaker {
public:
    KillTaker(SightingsMemory& memory, const LiveMatch& match)
        : memory_(memory), match_(match), now_(*match.game_time) {}

    void take(const LiveEvent& event) {
        FightClock& clock = memory_.fights;
        if (!event.id) {
            // Without an id the kill can't be told from one noted before, so fights_of gives no
            // fights for the next 120 s.
            clock.confused_at = now_;
            return;
        }
        FightKill kill{.time = event.time,
                       .noted_at = now_,
                       .key = fmt::format("{}:{}:{}", event.time, event.killer_name, event.victim_name),
                       .event = *event.id};
        // The same id with the same key is a kill from an earlier update. With another key the two
        // contradict each other, so the place is given up as well.
        const auto known = std::ranges::find(clock.kills, kill.event, &FightKill::event);
        if (known == clock.kills.end()) {
            place(kill, match_.at(event.victim));
            clock.kills.push_back(std::move(kill));
        } else if (known->key != kill.key) {
            known->at.reset();
            clock.confused_at = now_;
        }
    }

private:
    void place(FightKill& kill, const LivePlayer* victim) const {
        if (!victim || victim->team == Team::unknown || match_.own_team == Team::unknown) return;
        kill.victim = match_.is_ally(*victim) ? FightKill::Victim::ally : FightKill::Victim::enemy;
        kill.at = seen_before(memory_, victim->champion, kill.victim, kill.time);
    }

    SightingsMemory& memory_;
    const LiveMatch& match_;
    const double now_;
};

struct Fight {
    // Points into clock.kills, so the clock mustn't change while a Fight is in use. Never empty:
    // add_kill begins each fight with a kill, and last_kill counts on it.
    std::vector<const FightKill*> kills;
    bool is_doubtful = false;  // nobody can say which kills belong to it

    double last_kill() const { return kills.back()->time; }
    bool has_unplaced_kill_since(double time) const {
        return std::ranges::any_of(kills, [&](const FightKill* kill) { return !kill->at && kill->time >= time; });
    }
    std::optional<MapPoint> centre() const {
        MapPoint sum;
        double count = 0;
        // Kills without a place stay out of the mean: (1000, 2000), (3000, 4000) and an unplaced
        // one give (2000, 3000).
        for (const FightKill* kill : kills) {
            if (!kill->at) continue;
            sum = {sum.x + kill->at->x, sum.y + kill->at->y};
            ++count;
        }
        return count > 0 ? std::optional(MapPoint{sum.x / count, sum.y / count}) : std::nullopt;
    }
    bool may_have(const FightKill& kill) const {
        const double pause = kill.time - last_kill();
        const auto middle = centre();
        // Where the kill or the fight has no place, time alone decides.
        return pause >= 0 && pause <= longest_pause &&
               (!kill.at || !middle || distance(*kill.at, *middle) <= farthest_apart);
    }
};

void add_kill(std::vector<Fight>& fights, const FightKill& kill) {
    std::vector<Fight*> fitting;
    for (Fight& fight : fights)
        if (fight.may_have(kill)) fitting.push_back(&fight);
    if (fitting.size() == 1) {
        fitting.front()->kills.push_back(&kill);
        return;
    }
    Fight begun{.kills = {&kill}, .is_doubtful = !fitting.empty()};
    for (Fight* fight : fitting) fight->is_doubtful = true;
    // The kill is too far from a fight's centre or too late for it, but an unplaced kill of that
    // fight may belong with this one. With one unplaced at 100, a distant kill at 110 makes both
    // fights doubtful, as 100 is not before 95.
    if (fitting.empty())
        for (Fight& fight : fights)
            if (fight.has_unplaced_kill_since(kill.time - longest_pause)) fight.is_doubtful = begun.is_doubtful = true;
    fights.push_back(std::move(begun));
}

// None when the events don't tell everything.
std::optional<std::vector<Fight>> fights_of(const FightClock& clock, double game_time) {
    const bool is_confused =
        clock.confused_at && game_time >= *clock.confused_at && game_time - *clock.confused_at <= remembered;
    // Written as a negation so that NaN is refused too.
    if (!clock.can_read_events || is_confused || !(game_time >= 0) || !std::isfinite(game_time)) return {};
    std::vector<Fight> fights;
    // Kills noted after the time asked for don't count, so a question about the past gets what was
    // known then.
    for (const FightKill& kill : clock.kills)
        if (kill.time <= game_time && kill.noted_at <= game_time) add_kill(fights, kill);
    return fights;
}

std::optional<RunningFight> summary(const FightClock& clock, const Fight& fight, double game_time) {
    const FightKill& first = *fight.kills.front();
    // With the last dropped kill at 100, a fight whose first kill is at 112 may have begun
    // earlier, so it isn't told.
    const bool may_be_cut = clock.dropped_until && first.time - *clock.dropped_until <= longest_pause;
    const auto centre = fight.centre();
    if (fight.is_doubtful || may_be_cut || !centre) return {};
    RunningFight running{.first_kill = first.key,
                         .began_at = first.time,
                         .lasts = game_time - first.time,
                         .last_kill_age = game_time - fight.last_kill(),
                         .deaths = fight.kills.size(),
                         .centre = *centre};
    for (const FightKill* kill : fight.kills)
        if (kill->victim == FightKill::Victim::ally) running.last_ally_death_age = game_time - kill->time;
    return running;
}

}

void update_fight_clock(SightingsMemory& memory, const LiveMatch& match) {
    constexpr std::size_t most = 64;
    FightClock& clock = memory.fights;
    const double game_time = *match.game_time;
    while (!clock.kills.empty() && game_time - clock.kills.front().time > remembered) drop_oldest(clock);

    clock.can_read_events = match.tells_events;
    KillTaker taker(memory, match);
    // Kills dropped before are skipped, or the match's list would bring them back with the next
    // update.
    for (const LiveEvent& event : match.events)
        if (event.kind == LiveEvent::Kind::champion_kill && event.time <= game_time &&
            game_time - event.time <= remembered && (!clock.dropped_until || event.time > *clock.dropped_until))
            taker.take(event);
    // Must come before the trimming: new kills were added at the end whatever their time, and
    // drop_oldest takes the front.
    std::ranges::stable_sort(clock.kills, {}, &FightKill::time);
    while (clock.kills.size() > most) drop_oldest(clock);
}

std::optional<RunningFight> current_fight(const FightClock& clock, double game_time) {
    const auto fights = fights_of(clock, game_time);
    if (!fights) return {};
    std::vector<const Fight*> recent;
    for (const Fight& fight : *fights)
        if (game_time - fight.last_kill() <= longest_pause) recent.push_back(&fight);
    std::ranges::stable_sort(recent, std::ranges::greater(), &Fight::last_kill);
    for (std::size_t i = 0; i < recent.size(); ++i) {
        // Two fights whose last kills came at the same time leave it open which is the current
        // one.
        const bool has_rival = i + 1 < recent.size() && recent[i + 1]->last_kill() == recent[i]->last_kill();
        if (has_rival || recent[i]->is_doubtful) return {};
        // A fight with no place at all is passed over for the one before it.
        if (recent[i]->centre()) return summary(clock, *recent[i], game_time);
    }
    return {};
}

// An answer with is_known but no fight says that none is near; a plain {} says that the events
// leave it open.
FightNearby fight_near(const FightClock& clock, MapPoint at, double game_time) {
    const auto fights = fights_of(clock, game_time);
    if (!fights) return {};
    if (fights->empty() || game_time - fights->back().last_kill() > longest_pause) return {.is_known = true};
    const auto latest = summary(clock, fights->back(), game_time);
    if (!latest) return {};
    return {distance(latest->centre, at) <= farthest_apart ? latest : std::nullopt, true};
}

}
