/*
 * Settles the role of each player on the two teams from the user's corrections, the game's
 * position and the draft. take_lanes() reads a drafted and a corrected lane map for either side
 * from the client context, and role_of() weighs them for one player at a time. The corrections
 * start in the bridge, where build_lane_assignment_lists() gives them normalized roles and
 * champion keys.
 */
#include "coach/context/lane_assignment.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_champion.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/draft_choices.hpp"

namespace tarnivel::coach {

namespace {

// An id becomes the champion's key, or null when the catalogue lacks it; what isn't an id passes
// unchanged.
Json champion_of(const Json& corrected, const bridge::BridgeState& bridge) {
    const auto id = json_i64_or_text(corrected);
    if (!id) return corrected;
    const auto champion = champion_entry_for_id(bridge, *id);
    return champion ? Json(champion->key) : Json();
}

// Who plays which role by a lane map, each champion by all his names
class LaneMap {
public:
    // A role that can't be read, or a champion without names, leaves no entry, so has() counts
    // that role as free.
    explicit LaneMap(const Json& lanes) {
        for (const auto& [key, champion] : lanes.members())
            if (const MatchRole role = match_role_named(key); role != MatchRole::unknown)
                if (auto names = champion_identity_from_json(champion); !names.empty())
                    lanes_.push_back({role, std::move(names)});
    }
    bool has(MatchRole role) const { return std::ranges::find(lanes_, role, &Entry::role) != lanes_.end(); }
    // Each once
    std::vector<MatchRole> roles_of(std::span<const std::string_view> names) const {
        std::vector<MatchRole> roles;
        for (const Entry& lane : lanes_)
            if (std::ranges::find_first_of(names, lane.names) != names.end()) roles.push_back(lane.role);
        // A map may spell one role in two ways; united, they count as one role and not as a
        // contradiction.
        sort_and_unite(roles);
        return roles;
    }

private:
    struct Entry {
        MatchRole role;
        std::vector<std::string> names;
    };
    std::vector<Entry> lanes_;
};

struct LaneMaps {
    LaneMap drafted, corrected;
};

struct GivenRole {
    MatchRole role = MatchRole::unknown;
    RoleSource source = RoleSource::nobody;
};
GivenRole role_of(const LivePlayer& player, const LaneMaps& lanes) {
    constexpr GivenRole contradictory{.source = RoleSource::contradictions};
    const std::string_view both[] = {player.champion, player.shown_champion};
    // Without a champion there are no names to look up, so neither lane map can match and the
    // position comes first.
    const std::span names(both, player.champion.empty() ? 0 : 2);
    const auto corrected = lanes.corrected.roles_of(names);
    if (corrected.size() == 1) return {corrected.front(), RoleSource::user};
    if (corrected.size() > 1) return contradictory;

    // No correction names this champion here, so a corrected lane at his position belongs to
    // somebody else. If the user puts Ahri in the middle and the game has Zed there, Zed gets the
    // role unknown with contradictions as its source.
    if (const MatchRole position = position_in_game(player); position != MatchRole::unknown)
        return lanes.corrected.has(position) ? contradictory : GivenRole{position, RoleSource::game};

    const auto drafted = lanes.drafted.roles_of(names);
    if (drafted.size() == 1) return {drafted.front(), RoleSource::draft};
    if (drafted.size() > 1) return contradictory;
    // The role he had before is the last resort, and it falls away when either map gives it to
    // another champion.
    return lanes.corrected.has(player.role) || lanes.drafted.has(player.role) ? GivenRole() : GivenRole{player.role};
}

}

MatchRole position_in_game(const LivePlayer& player) { return match_role_named(text_of((*player.record)["position"])); }

void take_lanes(LiveMatch& match, const Json& client_context) {
    const auto lanes_under = [&](const char* key) {
        return LaneMaps{LaneMap(client_context[key]), LaneMap(client_context["laneCorrections"][key])};
    };
    const LaneMaps own = lanes_under("myLaneAssignments"), enemy = lanes_under("enemyLaneAssignments");
    for (LivePlayer& player : match.players)
        if (match.is_ally(player) || match.is_enemy(player)) {
            const GivenRole given = role_of(player, match.is_ally(player) ? own : enemy);
            player.role = given.role;
            player.role_source = given.source;
        }
}

void take_version(LiveMatch& match, const Json& client_context) {
    if (match.version.empty())
        match.version = parse_game_version(client_context["lcuRuntime"]["gameVersion"]).value_or("");
}

LiveMatch read_match_with_lanes(const Json& document, const Json& client_context) {
    LiveMatch match = read_live_match(document);
    take_lanes(match, client_context);
    take_version(match, client_context);
    return match;
}

Json build_lane_assignment_lists(const bridge::BridgeState& bridge) {
    // Takes a copy, so that the area's lock is released before champion_of() asks the bridge
    // again.
    const Json correction = bridge.area<bridge::DraftChoices>().lock()->lane_correction;
    Json lists = Json::object();
    for (const char* side : {"myLaneAssignments", "enemyLaneAssignments"}) {
        Json& lanes = lists.set(side, Json::object());
        for (const auto& [key, corrected] : correction[side].members())
            if (auto role = normalize_role(key)) lanes.set(*role, champion_of(corrected, bridge));
    }
    return lists;
}

}
