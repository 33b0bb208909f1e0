#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

namespace tarnivel::evidence {

// What one source says of a champion: his team ("ally" or "enemy"), and his role if it knows one.
struct RosterClaim {
    std::string_view team, role, source;
    bool operator==(const RosterClaim&) const = default;
};

// Who plays which champion, by all that is known of the line-up
class RosterIndex {
public:
    RosterIndex(const Json& client_context, const Json& lane_assignments, const LiveMatch& match);

    enum class Match { none, one, both_teams };
    struct Found {
        Match match = Match::none;
        RosterClaim claim;
    };
    // Where sources give him different roles, the best source decides.
    Found find(std::string_view champion) const;

private:
    void add(std::string champion, const RosterClaim& claim);
    void add_lanes(const Json& lanes, std::string_view team, std::string_view source);
    void add_team(const Json& players, std::string_view team, std::string_view source);
    void add_running_game(const LiveMatch& match);

    std::map<std::string, std::vector<RosterClaim>, std::less<>> claims_;  // by champion
};

}
