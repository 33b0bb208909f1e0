/*
 * Works out where players and the destination of a question are, as far as that is known, and what
 * follows for who is near and how soon the player could arrive. KnownPlaces settles all places
 * once when it is built, and its other methods read them. A place that is too old counts as
 * unknown instead of being guessed, so callers have to expect an empty result. The free functions
 * at the end turn the player's own last place and a travel time into the earliest arrival.
 */
#include "coach/questions/fights/known_places.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/facts/self_position.hpp"
#include "coach/questions/destinations.hpp"

namespace tarnivel::coach {

namespace {

// "p3" is the fourth of all players.
std::optional<std::size_t> player_index(const Json& id) {
    // The letter may be missing: "3" gives 3 just as "p3" does.
    std::string_view digits = text_of(id);
    if (digits.starts_with('p')) digits.remove_prefix(1);
    return parse_u64(digits);
}

}

std::string_view FightQuestion::destination() const { return text_of(plan["destination"]); }

// A speed of zero or less counts as unknown, since travel_seconds divides by it.
std::optional<double> FightQuestion::move_speed() const {
    const auto speed = facts["selfStats"]["moveSpeed"].as_f64();
    return speed && *speed > 0 ? speed : std::nullopt;
}

// Without "you" in the facts there is no self, even if the match knows one; the constructor then
// leaves his place empty.
const LivePlayer* FightQuestion::self() const { return facts["you"].is_object() ? context.match().me() : nullptr; }

Whereabouts FightQuestion::whereabouts() const {
    return whereabouts_of(
        {context.match(), context.map_position_evidence, context.sightings, context.game_time, now_ms});
}

bool is_of_side(const Json& player, std::string_view side) { return player["side"].as_text() == side; }
bool is_other_ally(const Json& player) {
    // Whether he is dead has to be known here, while a missing "self" passes for somebody else.
    return is_of_side(player, "ally") && player["self"].as_bool() != true && player["dead"].as_bool() == false;
}

KnownPlaces::KnownPlaces(const FightQuestion& question)
    : question_(question), fight_(current_fight(question.context.sightings.fights, question.game_time())) {
    // This has to come before the destination is settled, which may be one of these players.
    for (const Json& player : question.facts["players"].items())
        if (player["id"].is_text()) players_[std::string(text_of(player["id"]))] = place_of(player);
    if (question.self()) self_ = estimate_self_position(question.whereabouts(), question.context.lcu_cycle.role).at;
    // Later steps override this one: a fight under way gives its centre, and a player's id gives
    // his present place, or none if that isn't known.
    destination_ = destination_point(question.destination());
    if (question.destination() == "fight" && fight_) destination_ = fight_->centre;
    if (const auto player = players_.find(question.destination()); player != players_.end())
        destination_ = player->second.now;
}

KnownPlaces::Place KnownPlaces::place_of(const Json& player) const {
    // The dead have neither a present nor a last place.
    if (player["dead"].as_bool() == true) return {};
    const SightingsMemory& memory = question_.context.sightings;
    const std::string_view champion = text_of(player["token"]);
    if (is_of_side(player, "ally")) {
        const auto track = memory.allies.find(champion);
        const auto at = track == memory.allies.end() ? std::nullopt
                                                     : tracked_position_estimate(track->second, question_.game_time());
        // Allies get no last place, so last_seen finds one for enemies only.
        return {.now = at && at->age <= ally_place_holds ? std::optional(at->at) : std::nullopt, .last = {}};
    }
    const auto seen = memory.enemies.find(champion);
    // A sighting later than the question's time is refused, as its age would be below zero and
    // pass for fresh.
    if (seen == memory.enemies.end() || seen->second.game_time > question_.game_time()) return {};
    const double age = question_.game_time() - seen->second.game_time;
    // The enemy must be seen according to the facts and his sighting be young enough; otherwise
    // only the last place remains.
    const bool is_seen = player["observed"].is_object() && age <= enemy_place_holds;
    return {.now = is_seen ? std::optional(seen->second.at) : std::nullopt, .last = seen->second.at};
}

std::optional<MapPoint> KnownPlaces::of(const Json& player) const {
    const auto found = players_.find(text_of(player["id"]));
    return found == players_.end() ? std::nullopt : found->second.now;
}

std::optional<MapPoint> KnownPlaces::last_seen(const Json& player) const {
    const auto found = players_.find(text_of(player["id"]));
    return found == players_.end() ? std::nullopt : found->second.last;
}

// The pointers lead into the question's facts, so that callers can compare them with the entries
// there.
std::vector<const Json*> KnownPlaces::near_destination(std::string_view side) const {
    std::vector<const Json*> near;
    if (!destination_) return near;
    for (const Json& player : question_.facts["players"].items()) {
        if (!is_of_side(player, side) || player["dead"].as_bool() != false) continue;
        // Whoever has no present place is left out, even if he was last seen right there.
        const auto at = of(player);
        if (at && distance(*at, *destination_) <= near_enough) near.push_back(&player);
    }
    return near;
}

std::optional<double> KnownPlaces::travel_seconds() const {
    const std::string_view to = question_.destination();
    // A time given by the facts goes first; one below zero is passed over and estimated like a
    // missing one.
    if (const auto known = question_.facts["travelFromSelf"]["seconds"][to].as_f64(); known && *known >= 0)
        return known;
    const auto speed = question_.move_speed();
    // The straight line is used only for players and fights; for other destinations without a
    // given time there is no answer.
    if (!destination_ || !self_ || !speed || !(to.starts_with("p") || to == "fight")) return {};
    // The way is lengthened by the detour: 3500 units at a speed of 350 are 10 seconds before that
    // factor, and the result is in whole seconds.
    return std::round(distance(*self_, *destination_) * detour / *speed);
}

std::vector<const LivePlayer*> KnownPlaces::attendees(std::string_view side) const {
    std::vector<const LivePlayer*> attendees;
    // Goes by the place in the match that the id holds; an entry that leads to no player is passed
    // over.
    for (const Json* player : near_destination(side))
        if (const LivePlayer* found = question_.context.match().at(player_index((*player)["id"])))
            attendees.push_back(found);
    return attendees;
}

std::optional<KnownPlaces::Buffs> KnownPlaces::buffs_near_destination() const {
    const double time = question_.game_time();
    const LiveMatch& match = question_.context.match();
    const auto state = collect_official_buff_state(match, match.own_team, time);
    if (!state) return {};
    return Buffs{count_buff_holders(*state, FightSide::ally, attendees("ally"), time),
                 count_buff_holders(*state, FightSide::enemy, attendees("enemy"), time)};
}

std::optional<Origin> own_origin(const FightQuestion& question) {
    constexpr double longest_age = 15;
    const LivePlayer* self = question.self();
    if (!self || self->dead != false) return {};
    const std::string_view source = text_of(question.facts["selfPosition"]["positionSource"]);
    if (source == "observed") {
        const auto seen = question.whereabouts().seen;
        const auto own = self->place < seen.size() ? seen[self->place] : std::nullopt;
        // An own place older than fifteen seconds is no start to reckon from.
        if (!own || own->age > longest_age) return {};
        return Origin{own->age <= enemy_place_holds, own->at, own->age};
    }
    const AllyTracks& allies = question.context.sightings.allies;
    const auto track = allies.find(self->champion);
    if (!one_of(source, {"memory", "recent", "last_seen"}) || track == allies.end()) return {};
    const double age = question.game_time() - track->second.last.time;
    // A remembered place is never current, however young, so best_arrival widens its margin by the
    // age.
    return age >= 0 && age <= longest_age ? std::optional(Origin{false, track->second.last.at, age}) : std::nullopt;
}

std::optional<BestArrival> best_arrival(std::optional<double> seconds, const Origin& origin) {
    constexpr double usual_margin = 2;
    // Put this way round, the test also turns away a time that is not a number.
    if (!seconds || !(*seconds >= 0)) return {};
    // He may have been walking ever since an old place was noted, so its age is added as time he
    // could have gained.
    const double margin = usual_margin + (origin.is_current ? 0 : origin.age * detour);
    // With a current place 12 seconds become 10, and 1 second becomes 0 rather than falling below
    // it.
    return BestArrival{margin, std::max(*seconds - margin, 0.0)};
}

}
