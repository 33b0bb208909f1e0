/*
 * Counts the missing players of both sides and turns the difference, together with buffs and
 * monster timers, into one piece of advice with its evidence. The first case that fits ends the
 * choice, so the order of the tests is their rank: a clear lead or deficit in players, then buffs,
 * then monsters. The result is empty unless the player is known to be alive, the match is a
 * classic one and everybody's state is known.
 */
#include "coach/lanes/map_play.hpp"
#include <algorithm>
#include "coach/facts/objective_buffs.hpp"
#include "coach/facts/objective_timers.hpp"

namespace tarnivel::coach {

namespace {

constexpr double soon = 60, at_once = 20;  // seconds
constexpr int clear_lead = 2;

// How many of them are away for longer than it takes to use that; none when somebody's state isn't known.
std::optional<int> missing(auto&& players) {
    constexpr double back_in_time = 10;  // 8 or 12 would change 2 or 3 of 41 such moments in three matches
    int count = 0;
    for (const LivePlayer& player : players) {
        if (!player.dead) return {};
        // A dead player whose timer is unknown counts as 0 seconds and so as present. With 12
        // seconds left he is missing, with exactly 10 he isn't.
        count += *player.dead && player.respawns_in.value_or(0) > back_in_time;
    }
    return count;
}

struct Play {
    std::string_view key, verdict, objective;
    std::uint8_t priority = 0;
};

// Keeps a reference to the tick, which must outlive it; the timers are worked out once, in the
// constructor.
class MapPlay {
public:
    explicit MapPlay(const TickView& tick) : tick_(tick), timers_(objective_timers(tick.match, tick.game_time)) {}

    Play choose(int lead) const {
        if (lead >= clear_lead) return use_lead();
        if (lead <= -clear_lead) return {"map_play.outnumbered", "prepare", "", 60};
        if (const auto buffs = team_buffs_at(tick_.match, tick_.game_time)) {
            const std::size_t own = tick_.match.own_team == Team::order ? 0 : 1;
            if (buffs->baron[1 - own] == true) return {"map_play.their_baron", "prepare", "baron", 50};
            if (buffs->baron[own] == true) return {"map_play.own_baron", "go", "baron", 50};
        }
        // Asked before the loops, which would name a baron due in the same minute first. It also
        // covers a dragon that is already there.
        if (spawns_within("dragon", soon) && is_dragon_decisive())
            return {"map_play.deciding_dragon", "prepare", "dragon", 50};
        // A monster still to come outranks one that is up: with the baron there and the dragon due
        // in 40 seconds, the dragon is named.
        for (const std::string_view monster : {"baron", "dragon", "herald"})
            if (spawns_within(monster, soon) && !is_up(monster))
                return {"map_play.soon.{objective}", "prepare", name_of(monster), 40};
        for (const std::string_view monster : {"baron", "dragon", "herald"})
            if (is_up(monster)) return {"map_play.up.{objective}", "stable", name_of(monster), 20};
        return {"map_play.calm", "stable", "", 20};
    }

private:
    Play use_lead() const {
        constexpr std::uint8_t priority = 90;
        if (spawns_within("dragon", at_once) && is_dragon_decisive())
            return {"map_play.free.{objective}", "go", name_of("dragon"), priority};
        for (const std::string_view monster : {"baron", "dragon", "herald"})
            if (spawns_within(monster, at_once)) return {"map_play.free.{objective}", "go", name_of(monster), priority};
        return {"map_play.push", "go", "", priority};
    }

    // Or is there already
    bool spawns_within(std::string_view monster, double seconds) const {
        const ObjectiveTimer* timer = timers_.find(monster, tick_.game_time);
        // For a monster that is up the difference is zero or negative, so it passes with a limit
        // of 0 too. With a spawn at 1500 and the clock at 1450 it passes for 60 but not for 20.
        return timer && !timer->is_gone && timer->spawns_at - tick_.game_time <= seconds;
    }
    bool is_up(std::string_view monster) const { return spawns_within(monster, 0); }
    // The dragon may be an elder one.
    std::string_view name_of(std::string_view monster) const {
        // The pointer isn't checked: call this after spawns_within or is_up was true for the same
        // monster, which proves that there is a timer.
        return timers_.find(monster, tick_.game_time)->objective;
    }

    // It would give a soul, or is an elder dragon.
    bool is_dragon_decisive() const {
        // Needs the same guard for the dragon, so both callers put it behind spawns_within in the
        // &&.
        constexpr int one_less = 3;
        return timers_.find("dragon", tick_.game_time)->objective == "elder" ||
               std::max(timers_.own_dragons, timers_.enemy_dragons) >= one_less;
    }

    const TickView& tick_;
    const ObjectiveTimerSet timers_;
};

}

LaneOpportunity evaluate_map_play(const TickView& tick) {
    const LivePlayer* me = tick.match.me();
    if (!me || me->dead != false || !tick.match.is_classic()) return {};
    const auto ours = missing(tick.match.allies()), theirs = missing(tick.match.enemies());
    if (!ours || !theirs) return {};

    // Three enemies and one ally missing give 2, enough to use the lead; the reverse gives -2.
    const Play play = MapPlay(tick).choose(*theirs - *ours);
    LaneOpportunity found{.evidence = Json::object({{"schemaVersion", "map_play_v1"},
                                                    {"gameTime", tick.game_time},
                                                    {"alliesMissing", *ours},
                                                    {"enemiesMissing", *theirs},
                                                    {"objective", play.objective}}),
                          .decision = LaneOpportunityDecision{.candidate_action = map_play,
                                                              .action = map_play,
                                                              .verdict = play.verdict,
                                                              .status_key = play.key,
                                                              .objective = play.objective,
                                                              .priority = play.priority}};
    found.decision->gates.record("official_match_state", Answer::yes);
    return found;
}

}
