/*
 * Reduces loosely shaped reports about the enemy jungler to small, uniform pieces. A size check
 * keeps long values out of what is passed on, and affirmed drops members that state nothing.
 * jungle_side_of_value reads a side of the map from whichever form the report has, and
 * camp_anchor_hint names a place, falling back on a side when no known word occurs.
 */
#include "coach/jungle/jungler_reports.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_members.hpp"
#include "base/game/map_bands.hpp"
#include "coach/facts/lane_positions.hpp"
#include "coach/facts/position_reports.hpp"

namespace tarnivel::coach {

namespace {

// What is left of the room after the value; negative when it doesn't fit.
std::int64_t room_after(const Json& value, std::int64_t room) {
    // Each value costs 4 plus the length of its text, and an object adds the length of its keys.
    // {"a":"bc"} costs 4 for the object, 1 for the key and 6 for the text, so 4096 leaves 4085.
    // The loops stop descending once the room is negative, so a huge report isn't walked to its
    // end.
    room -= 4 + static_cast<std::int64_t>(text_of(value).size());
    for (const Json& item : value.items())
        if (room >= 0) room = room_after(item, room);
    for (const auto& [key, member] : value.members())
        if (room >= 0) room = room_after(member, room - static_cast<std::int64_t>(key.size()));
    return room;
}

struct Anchor {
    std::string_view name;
    Words words;
};

}

bool is_short_report(const Json& report) {
    constexpr std::int64_t longest = 4096;
    return room_after(report, longest) >= 0;
}

// Members are measured one by one: an oversized one is dropped and the rest stay, so the sum may
// exceed the limit for one report. A null pointer gives an empty object.
Json short_members(const Json* report) {
    Json kept = Json::object();
    if (!report) return kept;
    for (const auto& [key, value] : report->members())
        if (is_short_report(value)) kept.set(key, value);
    return kept;
}

// A report over the limit is treated as no report at all rather than cut. The null is static
// because a reference is returned.
const Json& reported_enemy_jungler(const Json& live_context) {
    static const Json nothing;
    const Json& known = read_known_enemy_jungle_position(live_context);
    return is_short_report(known) ? known : nothing;
}

// Takes the report by value, so the caller's document keeps its members. A false goes the same way
// as a null, which leaves only members that assert something.
Json affirmed(Json report) {
    erase_members(report, [](const Json::Member& member) {
        return member.value.is_null() || member.value.as_bool() == false ||
               one_of(member.key, {"coordinateSpace", "coordinate_space"});
    });
    return report;
}

// Tries the most direct form first: plain text, then named fields, coordinates, nested reports,
// and last the whole document as text. A field that yields no side doesn't end the search.
// Coordinates give only upper or lower, never the middle. A nested report goes through all these
// steps, its full text included, before the next place is tried.
std::string_view jungle_side_of_value(const Json& report) {
    if (const auto text = report.as_text()) return map_band_from_text(*text);
    for (const char* key : {"side", "jungleSide", "jungle_side", "mapSide", "map_side", "likelySide", "likely_side",
                            "projectedSide", "projected_side", "lastSightingSide", "last_sighting_side", "region",
                            "area", "quadrant", "lane", "targetLane", "target_lane"})
        if (const auto side = map_band_from_text(text_of(report[key])); !side.empty()) return side;
    if (const auto at = entity_game_coord(report)) return coord_on_lane_side("top", *at) ? "upper" : "lower";
    for (const char* key : {"raw", "position", "lastSeen", "last_seen", "knownPosition", "known_position",
                            "currentHypothesis", "current_hypothesis"})
        if (const Json* inside = report.find(key))
            if (const auto side = jungle_side_of_value(*inside); !side.empty()) return side;
    return map_band_from_text(report.to_text());
}

std::string_view camp_anchor_hint(const Json& report, std::string_view side) {
    // The order of the rows decides, since the first row with a matching word wins. Camps stand
    // before lanes, so {"lane":"bot","camp":"Krugs"} gives "krugs" and not "botGank". Put a new
    // general word below the more specific ones.
    static const Anchor anchors[] = {
        {"gromp", {"gromp", "蛤蟆", "魔沼蛙"}},
        {"wolves", {"wolf", "wolves", "三狼"}},
        {"raptors", {"raptor", "wraith", "f6", "锋喙", "鸟"}},
        {"krugs", {"krug", "石甲虫", "石头人"}},
        {"blue", {"blue buff", "blue_buff", "蓝"}},
        {"red", {"red buff", "red_buff", "红"}},
        {"dragon", {"dragon", "drake", "小龙"}},
        {"grubs", {"baron", "herald", "grub", "void", "大龙", "先锋", "巢虫"}},
        {"botGank", {"bot", "下路"}},
        {"topGank", {"top", "上路"}},
        {"midGank", {"mid", "中路"}},
        {"reset", {"recall", "reset", "回城", "重置"}},
    };
    // The words are matched anywhere in the serialised report, so key names count as well as
    // values. Lower case is needed because the table is in lower case.
    const std::string text = to_lower(report.to_text());
    const auto found = std::ranges::find_if(anchors, [&](const Anchor& anchor) {
        return std::ranges::any_of(anchor.words, [&](std::string_view word) { return text.contains(word); });
    });
    if (found != std::end(anchors)) return found->name;
    // With no known word the side alone picks the anchor, and any side but these three gives an
    // empty text.
    return side == "mid" ? "midGank" : side == "upper" ? "upperScuttle" : side == "lower" ? "lowerScuttle" : "";
}

}
