#pragma once
#include <array>
#include <map>
#include <set>
#include <string>
#include <vector>
#include "services/settings/account_scope.hpp"
#include "services/telemetry/growth/measurements.hpp"
#include "services/telemetry/growth/opportunities.hpp"

// What is known of a match while it is played
namespace tarnivel::telemetry {

struct DraftBinding {
    MatchRole assigned_role = MatchRole::unknown;
    settings::AccountScope scope;
    std::map<std::string, MatchRole, std::less<>> roles_by_puuid;
};

struct LivePlayer {
    std::set<std::string> names;  // in lower case
    std::int64_t team = 0;        // 100 or 200
    std::int64_t champion = 0;    // 0: not known
    MatchRole role = MatchRole::unknown;
    bool role_conflict = false;  // the game has named two

    void observe_role(MatchRole seen);
    bool contradicts(MatchRole assigned) const;
};

// What the player's own game told at one moment
struct LiveSample {
    std::int64_t at_ms = 0;
    std::optional<double> ward_score, gold, health;  // health is a part of one
    std::optional<std::int64_t> level;
    std::vector<std::int64_t> items;  // one for each piece
    std::vector<ObjectiveKill> objectives;
    std::map<std::size_t, std::int64_t> minions;  // by the player's place in the live roster
    std::optional<bool> is_dead;
};

struct LiveRecord {
    DraftBinding binding;
    std::vector<LivePlayer> roster;
    std::size_t own_place = 0;
    std::int64_t game_id = 0, queue_id = 0;
    std::int64_t began_ms = 0;  // by this machine's clock
    std::vector<LiveSample> samples;
    std::set<std::pair<std::int64_t, std::int64_t>> seen_events;  // id and time
    OpportunityTracker opportunities;
    bool is_wanted = false;  // the service takes it
};

}
