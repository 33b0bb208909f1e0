#include "coach/facts/company.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/local_reach.hpp"

namespace tarnivel::coach {

namespace {

constexpr double can_reach = 8;  // seconds: as long as it takes to go home
constexpr double in_sight = 4;   // seconds since he was seen: whoever has just stepped into the brush is still there

std::vector<const LivePlayer*> seen_now(const Reach& reach, const LiveMatch& match) {
    std::vector<const LivePlayer*> seen;
    for (const Json* person : reach.near) {
        const auto age = (*person)["spot"]["ageS"].as_f64();  // the dead have none
        const LivePlayer* player = match.at((*person)["index"].as_u64());
        if (player && age && *age <= in_sight) seen.push_back(player);
    }
    return seen;
}

// While the lanes last, the opponents in one's own are always there.
bool is_of_his_lane(const LivePlayer& enemy, const LiveMatch& match) {
    const auto roles = roles_beside(match.me() ? match.me()->role : MatchRole::unknown);
    return match.game_time.value_or(0) < laning_ends && std::ranges::find(roles, enemy.role) != roles.end();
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
    // Where many fight, his own icon lies beneath theirs.
    const Json& place = battlefield[battlefield["me"].is_null() ? "lastMe" : "me"];
    const auto x = place[0].as_f64(), y = place[1].as_f64();
    if (!x || !y || battlefield["observationCurrent"].as_bool() != true) return {};
    const MapPoint at{*x, *y};
    Company company{.allies = seen_now(allies_in_reach(battlefield, at, can_reach), match),
                    .enemies = seen_now(enemies_in_reach(battlefield, at, can_reach), match),
                    .is_fighting = is_fighting(battlefield, match, at)};
    if (!company.is_fighting)
        std::erase_if(company.enemies, [&](const LivePlayer* enemy) { return is_of_his_lane(*enemy, match); });
    return company;
}

bool may_send(Errand errand, const Json& battlefield, const LiveMatch& match) {
    if (errand == Errand::none) return true;
    const Company company = company_of_player(battlefield, match);
    if (errand == Errand::join) return !company.is_fighting;
    return errand == Errand::take ? company.has_more() : company.enemies.empty();
}

}
