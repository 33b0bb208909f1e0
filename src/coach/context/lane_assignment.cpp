#include "coach/context/lane_assignment.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/draft_choices.hpp"

namespace tarnivel::coach {

namespace {

Json champion_of(const Json& corrected, const bridge::BridgeState& bridge) {
    const auto id = json_i64_or_text(corrected);
    if (!id) return corrected;
    const auto champion = champion_entry_for_id(bridge, *id);
    return champion ? Json(champion->key) : Json();
}

// Who plays which role by a lane map, each champion by all his names
class LaneMap {
public:
    explicit LaneMap(const Json& lanes) {
        for (const auto& [key, champion] : lanes.members())
            if (const MatchRole role = match_role_named(key); role != MatchRole::unknown)
                if (auto names = champion_identity_from_json(champion); !names.empty())
                    lanes_.push_back({role, std::move(names)});
    }
    bool has(MatchRole role) const { return std::ranges::find(lanes_, role, &Entry::role) != lanes_.end(); }
    // Each once
    std::vector<MatchRole> roles_of(std::span<const std::string> names) const {
        std::vector<MatchRole> roles;
        for (const Entry& lane : lanes_)
            if (std::ranges::find_first_of(names, lane.names) != names.end()) roles.push_back(lane.role);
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

LaneAssignment assign(std::span<const std::string> names, MatchRole position, const LaneMaps& lanes) {
    const auto assigned = [](MatchRole role, std::string_view source) {
        return LaneAssignment{match_role_label(role), source};
    };
    const auto corrected = lanes.corrected.roles_of(names);
    if (corrected.size() == 1) return assigned(corrected.front(), "manual");
    if (corrected.size() > 1) return {{}, "ambiguous"};

    if (position != MatchRole::unknown)
        return lanes.corrected.has(position) ? LaneAssignment{{}, "ambiguous"} : assigned(position, "official_live");

    const auto drafted = lanes.drafted.roles_of(names);
    if (drafted.size() == 1) return assigned(drafted.front(), "assignment_fallback");
    return {{}, drafted.empty() ? "unknown" : "ambiguous"};
}

LaneAssignment assign(const LivePlayer& player, const LaneMaps& lanes) {
    const std::string names[] = {player.champion, player.shown_champion};
    const bool is_named = !player.champion.empty();
    return assign(std::span(names, is_named ? 2 : 0), player.role, lanes);
}

}

LaneAssignment resolve_lane_assignment(const Json& player, const Json& drafted_lanes, const Json& corrected_lanes) {
    const MatchRole position = match_role_named(normalize_role_text(text_of(player["position"])).value_or(""));
    return assign(champion_identity_from_json(player), position, {LaneMap(drafted_lanes), LaneMap(corrected_lanes)});
}

LaneAssignment resolve_lane_assignment(const LivePlayer& player, const Json& drafted_lanes,
                                       const Json& corrected_lanes) {
    return assign(player, {LaneMap(drafted_lanes), LaneMap(corrected_lanes)});
}

void take_lanes(LiveMatch& match, const Json& client_context) {
    const auto lanes_under = [&](const char* key) {
        return LaneMaps{LaneMap(client_context[key]), LaneMap(client_context["laneCorrections"][key])};
    };
    const LaneMaps own = lanes_under("myLaneAssignments"), enemy = lanes_under("enemyLaneAssignments");
    for (LivePlayer& player : match.players)
        if (match.is_ally(player) || match.is_enemy(player)) {
            const LaneAssignment assigned = assign(player, match.is_ally(player) ? own : enemy);
            player.role = match_role_named(assigned.lane.value_or(""));
            player.is_role_drafted = assigned.source == "assignment_fallback";
        }
}

LiveMatch read_match_with_lanes(const Json& document, const Json& client_context) {
    LiveMatch match = read_live_match(document);
    take_lanes(match, client_context);
    return match;
}

Json build_lane_assignment_lists(const bridge::BridgeState& bridge) {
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
