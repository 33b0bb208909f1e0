/*
 * Answers who stands where along a lane, from the icons of one evidence frame. Icons are matched
 * to champions by normalized key, and their places are read under several field spellings before
 * the side tests judge them. self_position_source and gank_setup_for_pushed_ally both start from
 * the player's own icon, while champion_lane_position goes through the allies of the lane. The
 * progress that is judged comes from the caller, who can get it from lane_progress_of.
 */
#include "coach/facts/lane_positions.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/position_reports.hpp"
#include "coach/facts/presence_readers.hpp"

namespace tarnivel::coach {

namespace {

bool is_confident(const Json& icon) {
    // A missing confidence counts as 0, but a missing estimate mark does no harm.
    return icon["estimated"].as_bool() != true && icon["confidence"].as_f64().value_or(0) >= sure_icon;
}

// Joins the texts that exist with spaces, in lower case, so that one search covers all spellings.
// Without any it is empty.
std::string place_words(const Json& entry) {
    std::string words;
    for (const char* key : {"segment_code", "segmentCode", "segment_tag", "segmentTag", "zone_role", "zoneRole",
                            "semantic_summary_en", "semanticSummaryEn"})
        if (const auto text = entry["semantic"][key].as_text())
            words += (words.empty() ? "" : " ") + std::string(*text);
    return to_lower(words);
}

// Whether the icon is that of somebody who plays the lane on this side ("ally", "enemy")
bool plays_lane(const Json& icon, const Json& live_champions, std::string_view side, std::string_view lane,
                bool must_live) {
    const std::string champion = icon_champion_key(icon);
    return !champion.empty() && std::ranges::any_of(lane_role_codes(lane), [&](std::string_view role) {
        const Json& player = live_champions[side][role];
        // Only a clear true makes a player dead; one of unknown state still passes when must_live
        // is set.
        const bool is_dead = player["isDead"].as_bool() == true || player["dead"].as_bool() == true;
        return !(must_live && is_dead) && player_matches_champion_key(player, champion);
    });
}

bool is_at_home(const Json& icon, std::string_view team) {
    // Coordinates decide alone where there are any, even against the name of the zone. That name
    // is asked for only without them, in semantic if the icon has it and otherwise in the icon
    // itself.
    if (const auto at = entity_game_coord(icon)) return is_at_fountain(*at, trim(team));
    const Json* place = icon.find("semantic");
    const std::string name =
        ascii_lower(json_first_string(place ? *place : icon, {"segment_code", "segmentCode", "zone_role", "zoneRole"}));
    return name.contains("fountain") || name.contains("base_spawn") || name.contains("home_base");
}

}

// Points to the icon in the frame and not to a copy, so the evidence must stay alive while the
// result is used. The first icon that fits wins.
const Json* champion_minimap_position(const Json& evidence, std::string_view team, std::string_view champion) {
    const std::string key = normalize_champion_key(champion);
    if (key.empty()) return nullptr;
    for (const Json& icon : frame_positions(evidence).items()) {
        const Json* told = first_member(icon, {"teamRaw", "team_raw"});
        // An icon is turned away only for a raw team text that differs. Where it has none, or no
        // team is asked for, being marked as an ally is enough.
        const bool is_others = !trim(team).empty() && told && told->is_text() && told->as_text() != team;
        if (icon["team"].as_text() == "ally" && !is_others && icon_champion_key(icon) == key) return &icon;
    }
    return nullptr;
}

std::optional<MapPoint> entity_game_coord(const Json& entry) {
    const Json &snake = entry["game_coord"], &camel = entry["gameCoord"];
    // x and y are looked up separately, each first in the two nested objects and then in the entry
    // itself; if either is missing, there is no place.
    const auto x = json_first_number({snake["x"], camel["x"], entry["x"]});
    const auto y = json_first_number({snake["y"], camel["y"], entry["y"]});
    return x && y ? std::optional(MapPoint{*x, *y}) : std::nullopt;
}

std::optional<double> lane_progress_of(const Json& entry) {
    constexpr double middle = 0.5;
    const auto progress = json_first_number(
        {entry["semantic"]["progress"], entry["progress"], entry["laneProgress"], entry["lane_progress"]});
    if (!progress) return {};
    // The position's radius, as a share of the map, draws progress towards the middle but not
    // across it. With a doubt of 0.05, 0.7 becomes 0.65, 0.3 becomes 0.35, and 0.52 stops at 0.5.
    const double doubt = estimated_position_radius(entry) / map_extent;
    return *progress >= middle ? std::max(*progress - doubt, middle) : std::min(*progress + doubt, middle);
}

bool coord_on_lane_side(std::string_view lane, MapPoint at) {
    // The diagonal x = y parts top from bot and belongs to both. Mid takes every point, an unknown
    // lane none.
    return lane == "top" ? at.x <= at.y : lane == "bot" ? at.x >= at.y : lane == "mid";
}

// Progress counts from the base of ORDER for both teams, so the limits mirror each other: 0.6 is
// pushed for ORDER, 0.4 for CHAOS. For another team the answer is false.
bool lane_progress_pushed_for_team(std::string_view team, double progress) {
    constexpr double order = 0.56, chaos = 0.44;
    return trim(team) == "ORDER" ? progress >= order : trim(team) == "CHAOS" && progress <= chaos;
}

std::optional<double> depth_in_own_half(std::string_view team, const Json& entry, double progress) {
    // Both ends stop 0.02 short of the middle. A zone name of the own side outweighs the number
    // and gives at least 0.01: ORDER at 0.4 is 0.08 deep, while at 0.5 it gets nothing, or 0.01
    // with a blue zone name.
    constexpr double order_end = 0.48, chaos_end = 0.52, least = 0.01;
    const bool is_order = trim(team) == "ORDER";
    if (!is_order && trim(team) != "CHAOS") return {};
    const std::string place = place_words(entry);
    const bool is_own = is_order ? place.contains("blue_") || place.contains("blue-side")
                                 : place.contains("red_") || place.contains("red-side");
    const double depth = is_order ? order_end - progress : progress - chaos_end;
    if (is_own) return std::max(depth, least);
    return depth >= 0 ? std::optional(depth) : std::nullopt;
}

// The first proof that holds names the source, so the order matters: the icon's lane region, its
// coordinates, its zone name. The report in the live context comes last and is the only one left
// without an own icon.
std::string_view self_position_source(const Json& evidence, const Json& live_context, const OwnChampion& self,
                                      std::string_view lane) {
    if (const Json* icon = champion_minimap_position(evidence, self.team, self.name)) {
        if (evidence::evidence_lane_region(*icon) == normalize_lane(lane)) return "ostrel_self_minimap_lane_region";
        const auto at = entity_game_coord(*icon);
        if (at && coord_on_lane_side(lane, *at)) return "ostrel_self_minimap_coord";
        const std::string_view region =
            json_first_string((*icon)["semantic"], {"segment_tag", "segmentTag", "zone_role", "zoneRole"});
        if (region_names_lane(region, lane)) return "ostrel_self_minimap_semantic";
    }
    return reported_at_lane(live_context, lane) ? "runtime_self_position" : "";
}

LaneAllies champion_lane_position(const Json& evidence, const Json& live_champions, std::string_view team,
                                  std::string_view lane) {
    LaneAllies allies;
    for (const Json& icon : frame_positions(evidence).items()) {
        // Dead allies count here too, unlike in gank_setup_for_pushed_ally.
        if (icon["team"].as_text() != "ally" || !plays_lane(icon, live_champions, "ally", lane, false)) continue;
        allies.located = true;
        // One ally at home is enough, even when a later icon shows another one elsewhere.
        allies.at_home |= is_at_home(icon, team);
    }
    return allies;
}

bool gank_setup_for_pushed_ally(const Json& evidence, const Json& live_champions, const OwnChampion& self,
                                std::string_view lane, const PushedAlly& ally) {
    constexpr double nearest = 1800, furthest = 5000, fight = 1450;
    const Json* own = champion_minimap_position(evidence, self.team, self.name);
    if (!own || !is_confident(*own) || !is_confident(ally.icon) || evidence::evidence_lane_region(*own) == lane)
        return false;
    const auto from = entity_game_coord(*own), to = entity_game_coord(ally.icon);
    // The caller's mark isn't enough by itself; the progress must also pass the team's limit.
    const bool is_pushed = ally.is_pushed && lane_progress_pushed_for_team(self.team, ally.progress);
    // Without the ally's coordinates no distance can be measured, so the push alone decides.
    // Without the player's own, the answer is no.
    if (!from || !to) return from && is_pushed;

    const double way = distance(*from, *to), sum = to->x + to->y;
    // x + y grows from the lower left corner to the upper right one and equals map_extent on the
    // diagonal between the halves. Progress and coordinates must both put the ally in the enemy's
    // half.
    const bool is_beyond = self.team == "ORDER" ? ally.progress > 0.5 && sum > map_extent
                                                : self.team == "CHAOS" && ally.progress < 0.5 && sum < map_extent;
    if (!coord_on_lane_side(lane, *from) || way < nearest || way > furthest || !is_beyond ||
        !plays_lane(ally.icon, live_champions, "ally", lane, true))
        return false;
    // An ally over the middle but short of the limit, such as ORDER at 0.52, still qualifies when
    // an enemy laner not known to be dead is within 1450 of him.
    return is_pushed || std::ranges::any_of(frame_positions(evidence).items(), [&](const Json& icon) {
               const auto at = entity_game_coord(icon);
               return icon["team"].as_text() == "enemy" && is_confident(icon) && at && distance(*at, *to) <= fight &&
                      plays_lane(icon, live_champions, "enemy", lane, true);
           });
}

}
