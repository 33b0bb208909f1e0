#include "coach/reminders/conditions/buildings.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr double inhibitor_returns = 300;  // seconds after it fell

bool is_building_event(const Json& event) {
    return one_of(event["EventName"], {"TurretKilled", "InhibKilled", "InhibRespawned"});
}

class BuildingHistory {
public:
    explicit BuildingHistory(double now) : now_(now) {
        for (const StructurePoint& point : team_lane_structure_points()) buildings_.all.push_back({point});
        buildings_.is_known = true;
    }

    Buildings after(std::span<const Json> events) {
        std::vector<const Json*> past;
        for (const Json& event : events) {
            if (!is_building_event(event)) continue;
            const auto time = event["EventTime"].as_f64();
            buildings_.is_known &= time.has_value();
            if (time && *time <= now_) past.push_back(&event);
        }
        std::ranges::stable_sort(past, {}, [](const Json* event) { return *(*event)["EventTime"].as_f64(); });
        for (const Json* event : past) apply(*event);
        return std::move(buildings_);
    }

private:
    void apply(const Json& event) {
        const auto building = building_of(event);
        buildings_.is_known &= building.has_value();
        if (!building) return;
        const BuildingState state = state_after(event, *building);
        for (Buildings::Building& each : buildings_.all)
            if (each.point.team == building->team && each.point.lane == building->lane &&
                each.point.tier == building->tier)
                each.state = state;
    }

    BuildingState state_after(const Json& event, const Structure& building) {
        const std::string_view name = text_of(event["EventName"]);
        if (name == "InhibRespawned") return BuildingState::standing;
        if (name == "InhibKilled")
            return now_ - *event["EventTime"].as_f64() < inhibitor_returns ? BuildingState::destroyed
                                                                           : BuildingState::unknown;
        if (building.tier != "nexus") return BuildingState::destroyed;
        auto& fallen = buildings_.fallen_nexus_turrets[building.team];
        fallen.insert(text_of(event[name]));
        return fallen.size() < 2 ? BuildingState::unknown : BuildingState::destroyed;
    }

    const double now_;
    Buildings buildings_;
};

}

Buildings buildings_of(const Json& snapshot) {
    const auto now = snapshot_game_time(snapshot);
    if (!now || !snapshot["events"]["Events"].is_array()) return {};
    return BuildingHistory(*now).after(snapshot_events(snapshot));
}

Truth near_team_structure(const Buildings& buildings, std::string_view team, MapPoint point) {
    constexpr double near_distance = 1000;
    if (!buildings.is_known) return Truth::unknown;
    std::size_t nexus_turrets = 0;
    bool is_open = false;
    for (const auto& [structure, state] : buildings.all) {
        if (structure.team != team || distance(structure.at, point) > near_distance) continue;
        if (state == BuildingState::standing) return Truth::yes;
        nexus_turrets += structure.tier == "nexus";
        is_open |= state == BuildingState::unknown;
    }
    const auto fallen = buildings.fallen_nexus_turrets.find(team);
    const bool one_is_left = fallen != buildings.fallen_nexus_turrets.end() && fallen->second.size() == 1;
    if (one_is_left && nexus_turrets == 2) return Truth::yes;
    return is_open ? Truth::unknown : Truth::no;
}

bool in_team_base_area(std::string_view team, MapPoint point) {
    constexpr double near_distance = 1500;
    if (is_at_fountain(point, team)) return true;
    return std::ranges::any_of(team_lane_structure_points(), [&](const StructurePoint& structure) {
        const bool is_inner = structure.tier == "inhib" || structure.tier == "nexus" || structure.tier == "base";
        return structure.team == team && is_inner && distance(structure.at, point) <= near_distance;
    });
}

Truth base_structure_down(const Buildings& buildings, std::string_view team) {
    const bool is_down = std::ranges::any_of(buildings.all, [&](const Buildings::Building& each) {
        return each.point.team == team && each.point.tier == "base" && each.state == BuildingState::destroyed;
    });
    return is_down ? Truth::yes : buildings.is_known ? Truth::no : Truth::unknown;
}

std::optional<Structure> building_of(const Json& event) {
    const std::string_view name = text_of(event["EventName"]);
    return parse_structure_name(text_of(event[name]), name != "TurretKilled");
}

Truth evaluate_recent_structure_kill(const Json& condition, const ConditionContext& context) {
    constexpr std::uint64_t usual_seconds = 45;
    const double now = context.player.game_time;
    const Json* asked = condition.find("seconds");
    const auto seconds = asked ? asked->as_u64() : usual_seconds;
    if (!seconds || !context.pass.snapshot["events"]["Events"].is_array()) return Truth::unknown;
    const bool lost_it = text_of(condition["team"]) == "enemy";
    return truth_of(std::ranges::any_of(snapshot_events(context.pass.snapshot), [&](const Json& event) {
        const auto time = event["EventTime"].as_f64();
        if (!is_building_event(event) || text_of(event["EventName"]) == "InhibRespawned" || !time || *time < 0 ||
            *time > now || now - *time > static_cast<double>(*seconds))
            return false;
        const auto building = building_of(event);
        return building && (building->team == context.player.team) == lost_it;
    }));
}

ConditionAnswer evaluate_structure_state(const Json& condition, const ConditionContext& context) {
    const Json& events = context.pass.snapshot["events"]["Events"];
    if (!events.is_array()) return {};
    const bool is_inhibitor = text_of(condition["metric"]) == "inhib_open", is_own = text_of(condition["team"]) == "my";
    const std::string_view lane = text_of(condition["lane"]), tier = text_of(condition["tier"]);

    std::set<std::pair<std::string_view, double>> seen;
    Structure last;
    double last_time = 0;
    int count = 0;
    for (const Json& event : events.items()) {
        const char* name = is_inhibitor ? "InhibKilled" : "TurretKilled";
        if (text_of(event["EventName"]) != name) continue;
        const auto building = building_of(event);
        if (!building) return {};
        if ((building->team == context.player.team) != is_own || (lane != "any" && lane != building->lane) ||
            (!is_inhibitor && tier != "any" && tier != building->tier))
            continue;
        const auto time = event["EventTime"].as_f64();
        if (!time || *time < 0 || *time > context.player.game_time) return {};
        if (!seen.insert({text_of(event[name]), *time}).second) continue;
        if (is_inhibitor && context.player.game_time - *time >= inhibitor_returns) continue;
        ++count;
        if (*time < last_time) continue;
        last = *building;
        last_time = *time;
    }

    ConditionAnswer answer{.facts = Json::object({{"turrets_lost", count}})};
    if (count > 0) {
        answer.facts.set("turret_lane", last.lane);
        answer.facts.set("turret_tier", last.tier);
    }
    const auto value = condition["value"].as_f64();
    const auto compare = condition["compare"].as_text();
    if (is_inhibitor)
        answer.truth = truth_of(count > 0);
    else if (value && compare)
        answer.truth = truth_of(compare_numbers(count, *value, *compare));
    return answer;
}

}
