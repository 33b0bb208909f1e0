/*
 * Replays the match's building events up to the present game time into a picture of what stands,
 * and answers conditions in three values, so that doubt ends in unknown and not in a guess.
 * buildings_of builds the picture through BuildingHistory; near_team_structure and
 * base_structure_down read it. The two evaluate functions leave the picture aside and go through
 * the events themselves, because they ask for times and counts.
 */
#include "coach/reminders/conditions/buildings.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr double inhibitor_returns = 300;  // seconds after it fell

using Kind = LiveEvent::Kind;

bool is_fall(const LiveEvent& event) {
    return event.kind == Kind::turret_killed || event.kind == Kind::inhibitor_killed;
}

// What the game calls it: two turrets stand at a nexus.
std::string_view name_of(const LiveEvent& event) {
    // The building's name is stored under a key equal to the record's own event name, hence the
    // lookup within a lookup.
    const Json& record = *event.record;
    return text_of(record[text_of(record["EventName"])]);
}

// Good for one replay, as after() moves the result out. Everything starts as standing and a later
// event overwrites an earlier one, so the events have to come in order of time.
class BuildingHistory {
public:
    explicit BuildingHistory(double now) : now_(now) {
        for (const StructurePoint& point : team_lane_structure_points()) buildings_.all.push_back({point});
        buildings_.is_known = true;
    }

    Buildings after(std::span<const LiveEvent> events) {
        for (const LiveEvent& event : events)
            if ((is_fall(event) || event.kind == Kind::inhibitor_respawned) && event.time <= now_) apply(event);
        return std::move(buildings_);
    }

private:
    void apply(const LiveEvent& event) {
        const auto& building = event.building;
        // One event without a building makes the whole picture unknown, and no later event mends
        // that.
        buildings_.is_known &= building.has_value();
        if (!building) return;
        const BuildingState state = state_after(event);
        // No early exit: both turrets at a nexus match and take the same state.
        for (Buildings::Building& each : buildings_.all)
            if (each.point.team == building->team && each.point.lane == building->lane &&
                each.point.tier == building->tier)
                each.state = state;
    }

    BuildingState state_after(const LiveEvent& event) {
        if (event.kind == Kind::inhibitor_respawned) return BuildingState::standing;
        // An inhibitor that fell at 1000 is destroyed until 1299. From 1300 it is unknown, until a
        // respawn event says that it stands.
        if (event.kind == Kind::inhibitor_killed)
            return now_ - event.time < inhibitor_returns ? BuildingState::destroyed : BuildingState::unknown;
        if (event.building->tier != "nexus") return BuildingState::destroyed;
        // A set of names, so that the same turret reported twice still counts as one.
        auto& fallen = buildings_.fallen_nexus_turrets[event.building->team];
        fallen.insert(name_of(event));
        return fallen.size() < 2 ? BuildingState::unknown : BuildingState::destroyed;
    }

    const double now_;
    Buildings buildings_;
};

}

Buildings buildings_of(const LiveMatch& match) {
    return match.game_time && match.tells_events ? BuildingHistory(*match.game_time).after(match.events) : Buildings();
}

// A structure known to stand decides at once. Otherwise a doubtful one nearby gives unknown, and
// only when all nearby are destroyed, or none is near, is the answer no.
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
    // With one of two nexus turrets gone, both have the state unknown, yet one must stand. That
    // proves something only if both places are in range; with one in range it may be the fallen
    // one.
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

// A destroyed turret proves yes even in an incomplete picture; no needs a complete one.
Truth base_structure_down(const Buildings& buildings, std::string_view team) {
    const bool is_down = std::ranges::any_of(buildings.all, [&](const Buildings::Building& each) {
        return each.point.team == team && each.point.tier == "base" && each.state == BuildingState::destroyed;
    });
    return is_down ? Truth::yes : buildings.is_known ? Truth::no : Truth::unknown;
}

Truth evaluate_recent_structure_kill(const Json& condition, const ConditionContext& context) {
    constexpr std::uint64_t usual_seconds = 45;
    const LiveMatch& match = context.pass.match;
    const double now = context.player.game_time;
    const Json* asked = condition.find("seconds");
    // A missing field means 45 seconds, but a field that can't be read as a whole number makes the
    // answer unknown.
    const auto seconds = asked ? asked->as_u64() : usual_seconds;
    if (!seconds || !match.tells_events) return Truth::unknown;
    // The condition names the side that took the building, while events carry the owner, so the
    // sides are swapped.
    const Team loser = text_of(condition["team"]) == "enemy" ? match.own_team : other_team(match.own_team);
    return truth_of(std::ranges::any_of(match.events, [&](const LiveEvent& event) {
        return is_fall(event) && event.owner == loser && event.time <= now &&
               now - event.time <= static_cast<double>(*seconds);
    }));
}

ConditionAnswer evaluate_structure_state(const Json& condition, const ConditionContext& context) {
    const LiveMatch& match = context.pass.match;
    if (!match.tells_events) return {};
    const bool is_inhibitor = text_of(condition["metric"]) == "inhib_open", is_own = text_of(condition["team"]) == "my";
    const std::string_view lane = text_of(condition["lane"]), tier = text_of(condition["tier"]);

    // The time belongs to the key because an inhibitor can fall again under the same name.
    std::set<std::pair<std::string_view, double>> seen;
    Structure last;
    int count = 0;
    for (const LiveEvent& event : match.events) {
        if (event.kind != (is_inhibitor ? Kind::inhibitor_killed : Kind::turret_killed)) continue;
        const auto& building = event.building;
        // A fall that can't be placed might belong to the side asked about, so no count would be
        // reliable.
        if (!building) return {};
        if ((event.owner == match.own_team) != is_own || (lane != "any" && lane != building->lane) ||
            (!is_inhibitor && tier != "any" && tier != building->tier))
            continue;
        if (event.time > context.player.game_time) return {};
        if (!seen.insert({name_of(event), event.time}).second) continue;
        if (is_inhibitor && context.player.game_time - event.time >= inhibitor_returns) continue;
        ++count;
        last = *building;
    }

    ConditionAnswer answer{.facts = Json::object({{"turrets_lost", count}})};
    if (count > 0) {
        answer.facts.set("turret_lane", last.lane);
        answer.facts.set("turret_tier", last.tier);
    }
    // Without a value or a way to compare, the truth stays unknown, but the count is still handed
    // on in the facts.
    const auto value = condition["value"].as_f64();
    const auto compare = condition["compare"].as_text();
    if (is_inhibitor)
        answer.truth = truth_of(count > 0);
    else if (value && compare)
        answer.truth = truth_of(compare_numbers(count, *value, *compare));
    return answer;
}

}
