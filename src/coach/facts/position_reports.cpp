/*
 * Turns loosely shaped reports about players' places into answers about lanes. It picks the parts
 * of a live context that may tell something, in a fixed order, joins their text members into one
 * lower-case string and looks in it for English and Chinese words for places. References and
 * pointers that are returned lead into the given document or to one shared null, so the document
 * must outlive them.
 */
#include "coach/facts/position_reports.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::coach {

namespace {

// Functions here return references, and this null gives them something to refer to that outlives
// the call.
const Json nothing;

const Json& object_under(const Json& document, Keys names) {
    const Json* found = first_object_field(document, names);
    return found ? *found : nothing;
}

// Members without text are skipped, so {"side": "Top", "region": "River"} becomes "top river" and
// a record with no text at all gives an empty string.
std::string joined(const Json& record, Keys members) {
    std::string words;
    for (std::string_view member : members)
        if (const auto text = record[member].as_text()) words += (words.empty() ? "" : " ") + std::string(*text);
    return to_lower(words);
}

// Looks for parts inside words, so "bot" is also found in "bottom". The parts are lower-case, and
// the words must be too.
bool names_any(std::string_view words, Words parts) {
    return std::ranges::any_of(parts, [&](std::string_view part) { return words.contains(part); });
}

}

// Words for a half of the map count for the middle as well as for a side: "Upper River" names top
// and mid, but not bot. A lane other than the three gives false.
bool region_names_lane(std::string_view region, std::string_view lane) {
    const std::string words = to_lower(region);
    if (lane == "top") return names_any(words, {"top", "upper", "baron", "上"});
    if (lane == "bot") return names_any(words, {"bot", "lower", "dragon", "下"});
    return lane == "mid" &&
           names_any(words, {"mid", "river", "jungle", "upper", "lower", "中", "河道", "野区", "上半", "下半"});
}

// The runtime evidence is searched when the document itself yields nothing; the two are not
// merged.
const Json& runtime_evidence_object(const Json& document, Keys names) {
    const Json& own = object_under(document, names);
    return own.is_null() ? object_under(object_under(document, {"runtimeEvidence", "runtime_evidence"}), names) : own;
}

// The first non-empty text decides alone: if it can't be read as a lane, later names aren't tried.
std::optional<std::string_view> runtime_target_lane(const Json& report) {
    return normalize_lane(first_nonempty_text(
        report, {"targetLane", "target_lane", "gankLane", "gank_lane", "laneToCheck", "lane_to_check", "lane"}));
}

// The order matters: read_known_enemy_jungle_position stops at the first hit, and
// reported_own_positions unpacks the four by their place in the array.
std::array<const Json*, 4> evidence_sources(const Json& live_context) {
    return {&runtime_evidence_object(live_context, {"jungleRuntimeEvidence", "jungle_runtime_evidence"}),
            &object_under(live_context, {"mapSignal", "map_signal"}),
            &object_under(live_context, {"runtimeEvidence", "runtime_evidence"}), &live_context};
}

const Json& read_known_enemy_jungle_position(const Json& live_context) {
    for (const Json* source : evidence_sources(live_context))
        for (const char* key : {"enemyJunglerLastSeen", "enemy_jungler_last_seen", "enemyJunglerSide",
                                "enemy_jungler_side", "knownEnemyJunglePosition", "known_enemy_jungle_position"})
            if (const Json& known = (*source)[key]; !known.is_null()) return known;
    return nothing;
}

std::array<const Json*, 3> reported_own_positions(const Json& live_context) {
    // The map signal is unpacked to reach the sources after it; it isn't asked about the player
    // himself.
    const auto [jungle, signal, other, document] = evidence_sources(live_context);
    const auto told_in = [](const Json* source) { return &object_under(*source, {"selfPosition", "self_position"}); };
    return {told_in(jungle), told_in(other), told_in(document)};
}

bool reported_at_lane(const Json& live_context, std::string_view lane) {
    return std::ranges::any_of(reported_own_positions(live_context), [&](const Json* position) {
        const std::string words =
            joined(*position, {"side", "region", "area", "currentArea", "current_area", "lane", "nearLane", "near_lane",
                               "nearTargetLane", "near_target_lane", "quadrant", "half"});
        return region_names_lane(words, lane);
    });
}

bool reported_near_lane(const Json& position, std::string_view lane) {
    const std::string words =
        joined(position, {"side", "region", "area", "currentArea", "current_area", "lane", "nearLane", "near_lane",
                          "nearTargetLane", "near_target_lane", "quadrant", "half", "camp", "campName", "camp_name",
                          "semantic", "zone", "zoneRole", "zone_role"});
    // River words put him near each of the three lanes. Camps are shared in part: "Krug" is near
    // top and bot, "Raptor" near bot and mid.
    const bool at_river = names_any(words, {"river", "scuttle", "河道", "河蟹"});
    if (lane == "top")
        return at_river || names_any(words, {"baron", "grub", "void", "herald", "大龙", "巢虫", "先锋"}) ||
               names_any(words, {"gromp", "wolf", "wolves", "krug", "蛤蟆", "三狼", "石头", "石甲虫"}) ||
               names_any(words, {"top", "upper", "上半"});
    if (lane == "bot")
        return at_river || names_any(words, {"dragon", "drake", "小龙", "龙坑"}) ||
               names_any(words, {"krug", "gromp", "raptor", "石头", "石甲虫", "蛤蟆", "锋喙", "鸟"}) ||
               names_any(words, {"bot", "lower", "下半"});
    return lane == "mid" &&
           (at_river || names_any(words, {"f6", "raptor", "wraith", "wolf", "wolves", "锋喙", "鸟", "三狼"}) ||
            names_any(words, {"mid", "中路"}));
}

std::string_view self_position_nearby_signal(const Json& live_context, std::string_view lane) {
    const bool is_near = std::ranges::any_of(reported_own_positions(live_context),
                                             [&](const Json* position) { return reported_near_lane(*position, lane); });
    return is_near ? "runtime_self_position_strong_nearby" : "";
}

}
