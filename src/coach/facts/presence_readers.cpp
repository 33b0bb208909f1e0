#include "coach/facts/presence_readers.hpp"
#include <cmath>
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/game/map_places.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/minimap_icons.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t most_icons = 40;
constexpr double walking_speed = 325;  // map units a second

bool is_of_this_frame(const Json& presence, const Json& evidence) {
    return presence["sourceFrameId"] == evidence["sourceFrameId"] &&
           presence["observedAtMs"] == evidence["observedAtMs"];
}

std::optional<MapPoint> place_of(const RosterPlayer& player, const Json& positions, const Json& evidence) {
    const Json* found = only_icon_of(player, positions);
    const bool is_known =
        found && (*found)["team"].as_text() == "ally" && std::isfinite(estimated_position_radius(*found));
    return is_known ? evidence::official_roster_binding(*found, evidence) : std::nullopt;
}

}

const Json* matching_status_presence(const Json& evidence) {
    const Json& presence = evidence["statusPresence"];
    const Json& positions = presence["positions"];
    const bool matches = presence["schemaVersion"].as_text() == "ally_overlap_presence_v1" &&
                         is_of_this_frame(presence, evidence) && positions.is_array() && positions.size() <= most_icons;
    return matches ? &positions : nullptr;
}

const Json& frame_positions(const Json& evidence) {
    if (const Json* positions = matching_status_presence(evidence)) return *positions;
    const Json* positions = first_member(evidence, {"minimap_positions", "minimapPositions"});
    return positions ? *positions : evidence["minimap_positions"];
}

const Json* only_icon_of(const RosterPlayer& player, const Json& positions) {
    const Json* found = nullptr;
    for (const Json& icon : positions.items()) {
        if (!player.is_called(icon_champion_key(icon))) continue;
        if (found) return nullptr;
        found = &icon;
    }
    return found;
}

double estimated_position_radius(const Json& entry) {
    if (entry["estimated"].as_bool() != true) return 0;
    const double radius = entry["positionRadius"].as_f64().value_or(-1);
    return radius >= 0 ? radius : std::numeric_limits<double>::infinity();
}

std::optional<double> estimated_ally_distance_bound(const Json& evidence, std::string_view champion, MapPoint point) {
    const Json* presence = evidence.find("statusPresence");
    if (!presence || !is_of_this_frame(*presence, evidence)) return {};
    for (const Json& ally : (*presence)["allies"].items()) {
        if (ally["champion"].as_text() != champion) continue;
        const auto x = ally["x"].as_f64(), y = ally["y"].as_f64(), radius = ally["radius"].as_f64();
        return x && y && radius ? std::optional(distance(point, {*x, *y}) + *radius) : std::nullopt;
    }
    return {};
}

std::optional<TeamArrivals> team_minimap_positions(const Json& snapshot, const Json& side_holder, const Json& evidence,
                                                   std::string_view objective, double seconds, std::uint64_t now_ms) {
    const auto pit = objective_pit_position(objective);
    const std::string_view team = json_first_string(side_holder, {"team"});
    if (!evidence::evidence_hp_ratio_fresh(evidence, now_ms) || !pit || team.empty() ||
        !snapshot["allPlayers"].is_array())
        return {};

    const Json& positions = frame_positions(evidence);
    TeamArrivals arrivals;
    for (const RosterPlayer& player : roster_players(snapshot)) {
        if (text_of(player.record["team"]) != team || player.record["isDead"].as_bool() == true) continue;
        ++arrivals.considered;
        const auto place = place_of(player, positions, evidence);
        if (!place) continue;
        ++arrivals.located;
        if (distance(*place, *pit) / walking_speed <= seconds) ++arrivals.arriving;
    }
    return arrivals;
}

}
