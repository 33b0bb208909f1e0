#include "coach/facts/company.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/local_reach.hpp"
#include "coach/facts/sightings.hpp"
#include "coach/facts/team_power.hpp"

namespace tarnivel::coach {

namespace {

constexpr double can_reach = 8;  // seconds: as long as it takes to go home
constexpr double in_sight = 4;   // seconds since he was seen: whoever has just stepped into the brush is still there

struct Seen {
    const LivePlayer* player = nullptr;
    MapPoint at;
};

std::vector<Seen> seen_now(const Reach& reach, const LiveMatch& match) {
    std::vector<Seen> seen;
    for (const Json* person : reach.near) {
        const Json& spot = (*person)["spot"];
        const auto age = spot["ageS"].as_f64();  // the dead have none
        const LivePlayer* player = match.at((*person)["index"].as_u64());
        if (player && age && *age <= in_sight)
            seen.push_back({player, {spot["x"].as_f64().value_or(0), spot["y"].as_f64().value_or(0)}});
    }
    return seen;
}

std::vector<const LivePlayer*> players_of(const std::vector<Seen>& seen) {
    std::vector<const LivePlayer*> players;
    for (const Seen& each : seen) players.push_back(each.player);
    return players;
}

bool is_any_within(double reach, const std::vector<Seen>& people, MapPoint at) {
    return std::ranges::any_of(people, [&](const Seen& each) { return distance(each.at, at) <= reach; });
}

bool plays_in_lane_of(const LivePlayer* me, const LivePlayer& other) {
    const auto roles = roles_beside(me ? me->role : MatchRole::unknown);
    return std::ranges::find(roles, other.role) != roles.end();
}

// The opponents in one's own lane are always there, until somebody comes to help against them. When each lane has its
// own no more, it is whoever faces him in one alone, and doesn't come at him.
void leave_out_lane_opponents(std::vector<Seen>& enemies, const std::vector<Seen>& allies, MapPoint at,
                              const LiveMatch& match) {
    if (match.game_time.value_or(0) < laning_ends) {
        constexpr double comes_to_help = 1600;
        const auto is_of_lane = [&](const Seen& each) { return plays_in_lane_of(match.me(), *each.player); };
        if (std::ranges::all_of(
                allies, [&](const Seen& ally) { return is_of_lane(ally) || distance(ally.at, at) > comes_to_help; }))
            std::erase_if(enemies, is_of_lane);
        return;
    }
    constexpr double comes_at_him = 600;  // only 2 of 173 champions attack from further away
    const auto lane = classify_lane_with_river(at);
    if (lane && enemies.size() == 1 && enemies[0].player->role != MatchRole::jungle &&
        distance(enemies[0].at, at) > comes_at_him && classify_lane_with_river(enemies[0].at) == lane)
        enemies.clear();
}

// Where many fight, his own icon lies beneath theirs.
std::optional<MapPoint> place_of_player(const Json& battlefield) {
    const Json& place = battlefield[battlefield["me"].is_null() ? "lastMe" : "me"];
    const auto x = place[0].as_f64(), y = place[1].as_f64();
    return x && y && battlefield["observationCurrent"].as_bool() == true ? std::optional(MapPoint{*x, *y})
                                                                         : std::nullopt;
}

bool was_home_within(double seconds, const Json& battlefield) {
    const auto ago = battlefield["homeS"].as_f64();
    return ago && *ago < seconds;
}

// Two more of his team than of the other are dead, and stay so for a while.
bool is_team_away(const LiveMatch& match) {
    constexpr double soon = 8;  // 6.4 or 9.6 would change 2 or 3 of 50 such moments in three matches
    const LivingPlayers living = count_living_players(match, soon);
    return living.own + 2 <= living.enemy;
}

// His team is still clearly more when he has hit something in their base, if it is now.
bool arrives_in_time(const Json& battlefield, const LiveMatch& match) {
    // After laning, half of the players of three matches were faster than 409. The last turrets stand 2,050 away.
    constexpr double speed = 400, nexus_from_fountain = 2000, hits_something = 8;
    constexpr int clearly = 2;
    const auto at = place_of_player(battlefield);
    const double way = at ? distance(*at, team_fountain(team_label(other_team(match.own_team)))) : 0;
    const LivingPlayers now = count_living_players(match),
                        then = count_living_players(match, (way - nexus_from_fountain) / speed + hits_something);
    return then.own - then.enemy >= std::min(now.own - now.enemy, clearly);
}

// A blow or a kill a moment ago, and somebody there who can go on with it
bool is_fighting(const Json& battlefield, const LiveMatch& match, MapPoint at) {
    constexpr double goes_on = 5, at_him = 3;  // seconds
    const double now = match.game_time.value_or(0), hurt_ago = battlefield["hurtS"].as_f64().value_or(now);
    const bool has_fought = hurt_ago <= goes_on || std::ranges::any_of(match.events, [&](const LiveEvent& event) {
                                return event.kind == LiveEvent::Kind::champion_kill && event.time <= now &&
                                       now - event.time <= goes_on && match.own_place &&
                                       event.has_part(*match.own_place);
                            });
    return has_fought && !seen_now(enemies_in_reach(battlefield, at, at_him), match).empty();
}

// Somebody who is near him has killed a moment ago. Those who face each other in a lane haven't.
bool was_kill_nearby(const LiveMatch& match, const std::vector<Seen>& allies, const std::vector<Seen>& enemies) {
    constexpr double goes_on = 12;  // seconds; of 158 kills near an earlier one, 99 came so soon
    const double now = match.game_time.value_or(0);
    return std::ranges::any_of(match.events, [&](const LiveEvent& event) {
        const auto has_part = [&](const Seen& each) { return event.has_part(each.player->place); };
        return event.kind == LiveEvent::Kind::champion_kill && event.time <= now && now - event.time <= goes_on &&
               ((match.own_place && event.has_part(*match.own_place)) || std::ranges::any_of(allies, has_part) ||
                std::ranges::any_of(enemies, has_part));
    });
}

// Whether their jungler comes at no more than he can handle, with those of his lane whom he finds there. In a group
// nobody is ambushed.
bool is_endangered(const Json& battlefield, const LiveMatch& match) {
    constexpr double beside_him = 3, helps_in_time = 5;  // seconds
    constexpr std::size_t group = 2;
    const auto at = place_of_player(battlefield);
    if (!at) return true;
    const auto allies_within = [&](double seconds) {
        return seen_now(allies_in_reach(battlefield, *at, seconds), match).size();
    };
    const auto near = players_of(seen_now(enemies_in_reach(battlefield, *at, can_reach), match));
    const auto comes = [&](const LivePlayer& enemy) {
        const bool is_at_lane = match.game_time.value_or(0) < laning_ends && plays_in_lane_of(match.me(), enemy);
        return enemy.dead != true &&
               (enemy.role == MatchRole::jungle || is_at_lane || std::ranges::find(near, &enemy) != near.end());
    };
    std::size_t enemies = 0;
    for (const LivePlayer& enemy : match.enemies()) enemies += comes(enemy);
    return allies_within(beside_him) < group && enemies > allies_within(helps_in_time);
}

}

Company company_of_player(const Json& battlefield, const LiveMatch& match) {
    constexpr double upon_him = 500, close = 1200, in_a_fight = 2000;
    const auto place = place_of_player(battlefield);
    if (!place) return {};
    const MapPoint at = *place;
    const bool fights = is_fighting(battlefield, match, at);
    const auto allies = seen_now(allies_in_reach(battlefield, at, can_reach), match);
    auto enemies = seen_now(enemies_in_reach(battlefield, at, can_reach), match);
    const bool is_caught = fights || is_any_within(upon_him, enemies, at);
    const bool is_amid_fight = is_any_within(in_a_fight, enemies, at) && was_kill_nearby(match, allies, enemies);
    if (!fights) leave_out_lane_opponents(enemies, allies, at, match);
    return {.allies = players_of(allies),
            .enemies = players_of(enemies),
            .is_fighting = fights,
            .is_caught = is_caught,
            .is_quiet = !is_caught && !is_any_within(close, enemies, at),
            .can_listen = !is_caught && !is_amid_fight};
}

bool is_in_own_base(const Json& battlefield, const LiveMatch& match) {
    const auto at = place_of_player(battlefield);
    return at && is_in_base(*at, match.own_team);
}

bool is_within_way(const Json& battlefield, MapPoint target) {
    constexpr double longest = 8800;  // 22 seconds
    const auto at = place_of_player(battlefield);
    return !at || distance(*at, target) <= longest;
}

bool may_send(Errand errand, const Json& battlefield, const LiveMatch& match) {
    // Home and back takes a minute, so whoever is sent before has hardly been in his lane.
    constexpr double has_just_shopped = 90, sets_out = 20, is_at_the_gate = 8;  // seconds
    const bool is_home = is_in_own_base(battlefield, match);
    switch (errand) {
        case Errand::none:
            return true;
        case Errand::hear:
            return match.own_dead() != true && company_of_player(battlefield, match).is_quiet;
        case Errand::wait:
            return is_team_away(match) && !company_of_player(battlefield, match).is_caught;
        case Errand::retreat:
            return !is_home;
        case Errand::beware:
            return !is_home && is_endangered(battlefield, match);
        case Errand::end:
            return arrives_in_time(battlefield, match) && company_of_player(battlefield, match).has_more();
        case Errand::take:
            return company_of_player(battlefield, match).has_more();
        case Errand::join: {
            const Company company = company_of_player(battlefield, match);
            return !company.is_fighting && !company.is_outnumbered() && !was_home_within(is_at_the_gate, battlefield);
        }
        case Errand::home:
            if (was_home_within(has_just_shopped, battlefield)) return false;
            [[fallthrough]];
        case Errand::outside:
            if (is_home || was_home_within(sets_out, battlefield)) return false;
            [[fallthrough]];
        case Errand::leave: {
            const Company company = company_of_player(battlefield, match);
            return !company.is_caught && company.enemies.empty();
        }
    }
    return true;
}

}
