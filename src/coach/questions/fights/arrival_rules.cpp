/*
 * Judges who can be somewhere in time, on rows of arrivals that were worked out before. One part
 * compares the player's arrival with the first enemy's or with how long a fight will last, and
 * gives a fact just when the difference is clear. The other counts the enemies who may reach a pit
 * before a deadline. Doubt is treated differently in the two: a missing time yields no fact about
 * the player, while an enemy of whom too little is known counts as able to come.
 */
#include "coach/questions/fights/arrival_rules.hpp"
#include <algorithm>
#include <cmath>
#include "base/game/champion_lineup.hpp"
#include "base/game/champion_reach.hpp"
#include "base/game/roster_details.hpp"

namespace tarnivel::coach {

namespace {

// Zero is a time, for somebody who is there already. Negative, infinite and undefined numbers are
// not.
bool is_time(const std::optional<double>& time) { return time && std::isfinite(*time) && *time >= 0; }
bool is_within(const std::optional<double>& time, double seconds) { return time && *time <= seconds; }

// Why an enemy can be there or can't; what can't be ruled out counts as possible.
struct Reason {
    bool can;
    std::string_view why;
};
// The tests run from the plainest reason to the rarest, and the first that holds is the one
// reported: an enemy who could both walk and teleport is counted under "walk".
Reason reason_of(const ArrivalRow& row, bool may_have_ultimate, MapPoint pit, double seconds) {
    const bool may_teleport = is_within(row.teleport_arrival, seconds),
               is_global = may_have_ultimate && crosses_the_map(row.champion);
    if (row.is_dead) {
        if (!row.respawn) return {true, "respawn_unknown"};
        if (is_within(row.arrival, seconds)) return {true, "respawn_and_walk"};
        if (may_teleport) return {true, "teleport"};
        // Crossing the map still needs a living champion, so the respawn itself must fall within
        // the deadline.
        return is_global && *row.respawn <= seconds ? Reason{true, "global_reach"} : Reason{false, "still_dead"};
    }
    if (row.source == "enemy_never_seen") return {true, "never_seen"};
    if (!row.at) return {true, "position_unknown"};
    const bool is_seen = row.source != "enemy_respawn_fountain";
    if (!is_seen && !row.arrival) return {true, "arrival_unknown"};
    // Since he was seen he may have been walking straight to the pit, so the age of the sighting
    // is taken off the way. A walk of 20 seconds seen 8 seconds ago leaves 12, and one seen 25
    // seconds ago leaves 0. From the fountain the arrival in the row is used as it is.
    const double walk = is_seen
                            ? std::max(distance(*row.at, pit) / enemy_move_speed - row.sighting_age.value_or(0), 0.0)
                            : *row.arrival;
    if (walk <= seconds) return {true, "walk"};
    if (may_teleport) return {true, "teleport"};
    return is_global ? Reason{true, "global_reach"} : Reason{false, "too_far"};
}

}

std::optional<double> earliest_possible_arrival(const ArrivalRow& row) {
    const bool is_unsure = std::ranges::find(row.unknowns, "summoner_spells_unavailable") != row.unknowns.end();
    // Anything but a definite false rules the row out, so a champion whose reach is unknown is
    // treated like one who crosses the map.
    if (champion_trait(row.champion, row.role, "global") != false || is_unsure || !row.arrival) return {};
    // With teleport the earlier of both ways counts: 30 on foot and 12 by teleport give 12. If the
    // teleport's time is missing, the walk alone can't be called the earliest, and nothing is
    // returned.
    if (!row.has_teleport) return row.arrival;
    return row.teleport_arrival ? std::optional(std::min(*row.arrival, *row.teleport_arrival)) : std::nullopt;
}

Json ArrivalFact::to_json() const { return Json::object({{"kind", kind}, {"value", value}}); }

std::optional<ArrivalFact> arrival_before(std::optional<double> own, std::optional<double> first,
                                          std::optional<double> tolerance) {
    // Writing the test as !(tolerance > 0) also turns away a tolerance that is not a number.
    if (!is_time(own) || !is_time(first) || !tolerance || !(*tolerance > 0) || !std::isfinite(*tolerance)) return {};
    // With 10 seconds for him, a tolerance of 5 and the first enemy at 16, the lead is 6 and he is
    // in time. An enemy at 4 makes him 6 late, told as a positive lag. At 13 the lead of 3 is too
    // small to say either.
    const double lead = *first - *own;
    if (lead >= *tolerance) return ArrivalFact{"arrival_in_time", "arrivalLeadSec", lead};
    return lead <= -*tolerance ? std::optional(ArrivalFact{"arrival_too_late", "arrivalLagSec", -lead}) : std::nullopt;
}

std::optional<ArrivalFact> arrival_during(std::optional<double> own, const FightRemains& remains) {
    if (!is_time(own) || !is_time(remains.surely) || !is_time(remains.at_most) || *remains.at_most < *remains.surely)
        return {};
    // For a fight that lasts surely 8 and at most 20 more seconds, an arrival in 6 is in time and
    // one in 25 too late. From 8 to 20, both ends included, nothing is said. Being late reports
    // how long the fight has run, which may be empty as it isn't checked above.
    if (*own < *remains.surely) return ArrivalFact{"arrival_in_time", "remainingP20Sec", remains.surely};
    return *own > *remains.at_most ? std::optional(ArrivalFact{"arrival_too_late", "elapsedSec", remains.elapsed})
                                   : std::nullopt;
}

EnemyReach enemies_who_reach(const ArrivalModel& model, const LiveMatch& match, MapPoint pit, double seconds) {
    constexpr std::uint64_t first_ultimate = 6;
    EnemyReach reach;
    for (const ArrivalRow& row : model.rows) {
        if (row.is_ally) continue;
        // The row's index points into match.players, so the model has to be built from this same
        // match.
        const auto level = match.players[row.index].level;
        // An unknown level counts as high enough for an ultimate.
        const Reason reason = reason_of(row, !level || *level >= first_ultimate, pit, seconds);
        reach.count += reason.can;
        reach.comes.push_back(reason.can);
        const std::string key = fmt::format("{}:{}", reason.can ? "can" : "cannot", reason.why);
        reach.reasons.set(key, std::as_const(reach.reasons)[key].as_u64().value_or(0) + 1);
    }
    return reach;
}

}
