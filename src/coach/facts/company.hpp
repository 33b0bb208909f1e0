#pragma once
#include <vector>
#include "base/game/live_match.hpp"
#include "base/game/map_geometry.hpp"

// Who is around the player right now, by the battlefield_view(). Both sides are counted by one measure: seen just now,
// and with him within as many seconds. Where the map isn't seen, nobody is near.
namespace tarnivel::coach {

struct Company {
    std::vector<const LivePlayer*> allies;   // without him
    std::vector<const LivePlayer*> enemies;  // who can reach him; his lane's opponents only when they fight him
    bool is_fighting = false;
    bool is_caught = false;  // he fights, or somebody is upon him
    bool is_quiet = true;    // nobody is even close, but for who faces him in his lane
    bool can_listen = true;  // he isn't caught, nor in the middle of a fight of others

    bool is_outnumbered() const { return enemies.size() > allies.size() + 1; }
    bool has_more() const { return allies.size() + 1 > enemies.size(); }
};
Company company_of_player(const Json& battlefield, const LiveMatch& match);
// Behind the turrets that guard it
bool is_in_own_base(const Json& battlefield, const LiveMatch& match);
// Near enough to be of use there; so is whoever isn't seen.
bool is_within_way(const Json& battlefield, MapPoint target);

// What a line asks the player to do, where it asks him to go somewhere, or to listen
enum class Errand : std::uint8_t {
    none,
    hear,     // what can wait
    leave,    // what he is at
    outside,  // the same, for what isn't done from his base: to ward, to push
    home,     // to shop
    take,     // a monster or a building, with those around him
    end,      // the match, in their base
    wait,     // until his team is back
    retreat,  // to his turrets
    beware,   // of their jungler, who is coming
    join      // a fight elsewhere
};
// Whether he can do that now. Nobody turns his back on an enemy; to take something it is enough to be more; who fights
// already, or is alone among enemies, joins nobody; nobody waits for those who are as good as there, or goes home from
// his own base; and one man is no danger to several.
bool may_send(Errand errand, const Json& battlefield, const LiveMatch& match);

}
