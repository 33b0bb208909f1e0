#pragma once
#include <array>
#include <optional>
#include <string_view>
#include <vector>
#include "services/telemetry/growth/live_record.hpp"

// Who was who: a finished match may only be measured when it is certain which of its participants the player was.
namespace tarnivel::telemetry {

struct Participant {
    std::int64_t id = 0, team = 0;
    MatchRole role = MatchRole::unknown;
};

struct MatchBinding {
    std::vector<Participant> roster;
    std::int64_t own_id = 0;
    MatchRole own_role = MatchRole::unknown;
    // How many were found by name and by champion; and how many roles the match alone told, were told differently, and
    // are not known
    std::optional<std::array<int, 5>> audit;
    std::map<std::int64_t, std::size_t> live_places;  // of the participants in the live roster

    std::optional<std::int64_t> team_of(std::int64_t participant) const;
    std::optional<std::int64_t> participant_with(std::int64_t team, MatchRole role) const;  // the only one
    std::optional<std::int64_t> opponent() const;
};

// None unless everything fits together.
std::optional<MatchBinding> bind_growth_match(const Json& detail, const LiveRecord& record);

std::optional<std::vector<LivePlayer>> live_binding_roster(const Json& snapshot);  // all ten of a running match
std::set<std::string> player_name_keys(const Json& player);
// The only one who shares a name; of one team, or with 0 of both
std::optional<std::size_t> live_player_by_name(const std::vector<LivePlayer>& roster,
                                               const std::set<std::string>& names, std::int64_t team = 0);
std::int64_t live_team_id(const Json& player);  // 0 for neither

}
