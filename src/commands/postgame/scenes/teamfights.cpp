/*
 * Groups champion kills into fights by nearness in time and place. The kills are sorted by time,
 * then a fight grows from each untaken kill with enough others around it, passing from kill to
 * kill and marking each as taken, so that none falls into two fights. The separate test for a
 * single moment counts the kills around it without following the chain, so a kill at the edge of a
 * fight can fail it.
 */
#include "commands/postgame/scenes/teamfights.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "commands/postgame/scenes/scene_fields.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::size_t fewest_kills = 3;

struct Kill {
    std::size_t index = 0;
    double time = 0;
    bool is_taken = false;
};

bool belong_together(const Json& kill, const Json& other, double seconds) {
    constexpr double fight_seconds = 12, fight_area = 1800;
    return std::abs(seconds) <= fight_seconds && are_within(kill, other, fight_area);
}

// Goes on from kill to kill. One at the edge, with hardly anybody around him, still fell in the fight, but leads no
// further.
class Fights {
public:
    explicit Fights(std::span<const Json> events) : events_(events) {
        for (std::size_t i = 0; i < events.size(); ++i)
            if (is_champion_kill(events[i])) kills_.push_back({.index = i, .time = event_time(events[i])});
        std::ranges::stable_sort(kills_, {}, &Kill::time);
    }

    std::vector<Teamfight> find() {
        std::vector<Teamfight> fights;
        for (Kill& kill : kills_)
            if (!kill.is_taken && around(kill).size() >= fewest_kills) fights.push_back(fight_from(kill));
        // An edge kill may come before the one its fight was grown from, so the order in which
        // fights are found need not be that of their starts.
        std::ranges::stable_sort(fights, {}, &Teamfight::start);
        return fights;
    }

private:
    std::vector<Kill*> around(const Kill& kill) {
        std::vector<Kill*> found;
        for (Kill& other : kills_)
            if (belong_together(events_[kill.index], events_[other.index], other.time - kill.time))
                found.push_back(&other);
        return found;
    }

    Teamfight fight_from(Kill& first) {
        std::vector<Kill*> members{&first};
        first.is_taken = true;
        // Kills at 0, 10, 20 and 30 seconds in one spot: 0 has only itself and 10 around it, so
        // the fight grows from 10, which brings 0 and 20; 20 brings 30, which leads no further.
        // Counted by index, because members grows meanwhile.
        for (std::size_t i = 0; i < members.size(); ++i) {
            const std::vector<Kill*> near = around(*members[i]);
            if (near.size() < fewest_kills) continue;
            for (Kill* other : near)
                if (!std::exchange(other->is_taken, true)) members.push_back(other);
        }
        std::ranges::sort(members);  // as the kills themselves: by time
        Teamfight fight{.start = members.front()->time, .end = members.back()->time};
        for (const Kill* member : members) {
            fight.kills.push_back(member->index);
            const std::string_view victim = text_of(events_[member->index]["victim_slot"]);
            fight.allies_fallen += victim.starts_with('A');
            fight.enemies_fallen += victim.starts_with('E');
        }
        return fight;
    }

    std::span<const Json> events_;
    // Must not grow after the constructor: around() hands out pointers into it, and sorting those
    // gives the order of time.
    std::vector<Kill> kills_;
};

}

std::vector<Teamfight> find_teamfights(std::span<const Json> key_events) { return Fights(key_events).find(); }

bool is_in_teamfight(std::span<const Json> key_events, const Json& event, double time) {
    return std::ranges::count_if(key_events, [&](const Json& kill) {
               return is_champion_kill(kill) && belong_together(kill, event, event_time(kill) - time);
           }) >= static_cast<std::ptrdiff_t>(fewest_kills);
}

}
