#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "coach/facts/match_ids.hpp"

// What happened in a match, as the focus player's side sees it. The game names players and buildings by texts of
// several kinds; here each kill, tower and great monster is one record that says what it was, whose it is and what it
// is worth.
namespace tarnivel::coach {

// {eventType, gameTimeSec, lane, points, label, reason, evidence, domainDedupeKey, …}; the type is one of "tower_taken"
// (also a plate), "objective_taken", "champion_kill_participated", "player_death", "counter_jungle_camp" and
// "soft_opportunity".
//
// Some things happen that the game doesn't tell: kills that only the scoreboard shows, and the plates of turrets.
struct ObservedEvents {
    std::span<const Json> kills, plates;
};
std::vector<Json> normalize_domain_events(const LiveMatch& match, const ObservedEvents& observed = {});

// For a match that goes on: the list of the whole match is made anew only when something has happened.
class DomainEventReader {
public:
    std::shared_ptr<const std::vector<Json>> read(const LiveMatch& match, const ObservedEvents& observed = {});

private:
    // What the list follows from
    struct Basis {
        std::size_t events = 0, kills = 0, plates = 0;
        double last_event = 0;  // its time
        std::optional<std::size_t> me;
        std::vector<std::pair<std::string, MatchRole>> players;
        bool operator==(const Basis&) const = default;
    };
    static Basis basis_of(const LiveMatch& match, const ObservedEvents& observed);

    Basis basis_;
    std::shared_ptr<const std::vector<Json>> records_;
};

std::string_view domain_event_type(const Json& event);
double domain_event_time(const Json& event);  // 0 where it has none

// What a rule makes of one of the game's events
struct DomainEventFacts {
    std::string_view type;
    std::string_view lane;    // empty for none
    std::int64_t points = 0;  // for the focus player's side
    std::string label;
    std::optional<std::string> reason;  // why it doesn't count
    Json evidence;
};
Json build_domain_event(const Json& event, DomainEventFacts facts);

}
