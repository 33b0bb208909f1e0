#include "coach/facts/company.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/local_reach.hpp"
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

// The opponents in one's own lane are always there. When each lane has its own no more, it is whoever faces him in one
// alone, and doesn't come at him.
void leave_out_lane_opponents(std::vector<Seen>& enemies, MapPoint at, const LiveMatch& match) {
    if (match.game_time.value_or(0) < laning_ends) {
        const auto roles = roles_beside(match.me() ? match.me()->role : MatchRole::unknown);
        std::erase_if(enemies,
                      [&](const Seen& enemy) { return std::ranges::find(roles, enemy.player->role) != roles.end(); });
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

// Two more of his team than of the other are dead, and stay so for a while.
bool is_team_away(const LiveMatch& match) {
    constexpr double soon = 8;  // 6.4 or 9.6 would change 2 or 3 of 50 such moments in three matches
    const LivingPlayers living = count_living_players(match, soon);
    return living.own + 2 <= living.enemy;
}

// His team is still clearly more when he is in their base, if it is now.
bool arrives_in_time(const Json& battlefield, const LiveMatch& match) {
    // After laning, half of the players of three matches were faster than 409. The last turrets stand 2,050 away.
    constexpr double speed = 400, nexus_from_fountain = 2000;
    constexpr int clearly = 2;
    const auto at = place_of_player(battlefield);
    const double way = at ? distance(*at, team_fountain(team_label(other_team(match.own_team)))) : 0;
    const LivingPlayers now = count_living_players(match),
                        then = count_living_players(match, (way - nexus_from_fountain) / speed);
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

}

Company company_of_player(const Json& battlefield, const LiveMatch& match) {
    const auto place = place_of_player(battlefield);
    if (!place) return {};
    const MapPoint at = *place;
    const bool fights = is_fighting(battlefield, match, at);
    auto enemies = seen_now(enemies_in_reach(battlefield, at, can_reach), match);
    if (!fights) leave_out_lane_opponents(enemies, at, match);
    return {.allies = players_of(seen_now(allies_in_reach(battlefield, at, can_reach), match)),
            .enemies = players_of(enemies),
            .is_fighting = fights};
}

bool is_in_own_base(const Json& battlefield, const LiveMatch& match) {
    constexpr double base = 4300;  // the turrets at its edge stand 3,760 to 4,480 from the fountain
    const auto at = place_of_player(battlefield);
    return at && distance(*at, team_fountain(team_label(match.own_team))) < base;
}

bool may_send(Errand errand, const Json& battlefield, const LiveMatch& match) {
    if (errand == Errand::none) return true;
    if (errand == Errand::wait) return is_team_away(match);
    const bool is_home = is_in_own_base(battlefield, match);
    if (errand == Errand::retreat || (errand == Errand::home && is_home)) return !is_home;
    if (errand == Errand::end && !arrives_in_time(battlefield, match)) return false;
    const Company company = company_of_player(battlefield, match);
    if (errand == Errand::join) return !company.is_fighting && !company.is_outnumbered();
    const bool is_taking = errand == Errand::take || errand == Errand::end;
    return is_taking ? company.has_more() : company.enemies.empty();
}

}
