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

bool names_another_champion_in(const Json& lanes, std::string_view role) {
    return std::ranges::any_of(lanes.members(), [&](const Json::Member& lane) {
        return normalize_role(lane.key) == role && !champion_identity_from_json(lane.value).empty();
    });
}

}

std::vector<std::string_view> matching_lanes(const Json& player, const Json& lanes) {
    if (lanes.empty()) return {};
    std::vector<std::string_view> matching;
    const std::vector<std::string> identity = champion_identity_from_json(player);
    if (identity.empty()) return matching;
    for (const auto& [key, champion] : lanes.members()) {
        const auto role = normalize_role(key);
        const std::vector<std::string> named = champion_identity_from_json(champion);
        if (role && std::ranges::find_first_of(identity, named) != identity.end()) matching.push_back(*role);
    }
    sort_and_unite(matching);
    return matching;
}

LaneAssignment resolve_lane_assignment(const Json& player, const Json& drafted_lanes, const Json& corrected_lanes) {
    const auto corrected = matching_lanes(player, corrected_lanes);
    if (corrected.size() == 1) return {corrected.front(), "manual"};
    if (corrected.size() > 1) return {{}, "ambiguous"};

    if (auto position = normalize_role_text(player["position"].as_text().value_or(""))) {
        if (names_another_champion_in(corrected_lanes, *position)) return {{}, "ambiguous"};
        return {position, "official_live"};
    }
    const auto drafted = matching_lanes(player, drafted_lanes);
    if (drafted.size() == 1) return {drafted.front(), "assignment_fallback"};
    return {{}, drafted.empty() ? "unknown" : "ambiguous"};
}

std::optional<std::string_view> assigned_lane_label(const Json& player, bool is_ally, const Json& evidence) {
    const char* lanes = is_ally ? "myLaneAssignments" : "enemyLaneAssignments";
    return resolve_lane_assignment(player, evidence[lanes], evidence["laneCorrections"][lanes]).lane;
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
