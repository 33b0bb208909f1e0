/*
 * Turns position records into map points and answers which part of the map a player is in. Records
 * pass through fresh_point, which drops stale or impossible ones, and the surviving point goes to
 * is_in_area. A missing point becomes an unknown or empty answer, so callers must not read that as
 * "elsewhere".
 */
#include "coach/reminders/conditions/positions.hpp"
#include <cmath>

namespace tarnivel::coach {

namespace {

constexpr double fresh_seconds = 5;

std::optional<MapPoint> fresh_point(const Json& record, std::optional<double> age) {
    const auto point = map_point_of(record);
    return point && is_on_map(*point) && age && *age >= 0 && *age <= fresh_seconds ? point : std::nullopt;
}

// Without an age it is the latest word.
std::optional<MapPoint> own_point(const Json& record) {
    // An `ageSec` that is there but isn't a number yields no age, and so no point; it isn't taken
    // as 0.
    return fresh_point(record, record.contains("ageSec") ? record["ageSec"].as_f64() : 0);
}

std::optional<MapPoint> ally_point(std::string_view position, const ConditionContext& context) {
    const Json& ally = context.reading("allyPositions")[position];
    // An ally must be explicitly marked alive and have an age, unlike the player's own record.
    return ally["dead"].as_bool() == false ? fresh_point(ally, ally["ageS"].as_f64()) : std::nullopt;
}

}

std::optional<MapPoint> map_point_of(const Json& record) {
    const auto x = record["x"].as_f64(), y = record["y"].as_f64();
    return x && y && std::isfinite(*x) && std::isfinite(*y) ? std::optional(MapPoint{*x, *y}) : std::nullopt;
}

std::optional<MapPoint> self_map_position(const ConditionContext& context) {
    if (context.player.me.dead != false) return {};
    const auto now = own_point(context.reading("selfCurrentPosition"));
    // The older reading is tried when the current one is absent, stale or off the map.
    return now ? now : own_point(context.reading("selfPosition"));
}

Truth is_in_area(MapPoint point, std::string_view area, std::string_view team) {
    constexpr double half_band = 1000, river_band = 600;
    const double across = point.x + point.y - map_extent;
    const bool is_enemy_half = area == "enemy_half";
    if (!is_enemy_half && area != "lower_half" && area != "upper_half") return Truth::unknown;
    // Signed offset from the dividing diagonal, positive inside the area. For "lower_half", (9000,
    // 7500) gives 1500 and is yes, (7500, 7000) gives 500 and is unknown, (7000, 9000) gives -2000
    // and is no. For "enemy_half" the sign flips for any team but "ORDER".
    const double inside = is_enemy_half          ? (team == "ORDER" ? across : -across)
                          : area == "lower_half" ? point.x - point.y
                                                 : point.y - point.x;
    const double band = is_enemy_half ? river_band : half_band;
    return inside >= band ? Truth::yes : inside <= -band ? Truth::no : Truth::unknown;
}

Truth ally_is_in_area(std::string_view position, std::string_view area, const ConditionContext& context) {
    const bool is_self = position == match_role_label(context.pass.role);
    // A dead ally is surely not in the area. The player himself skips this test: when he is dead,
    // self_map_position gives nothing and the answer is unknown.
    if (!is_self && context.reading("allyPositions")[position]["dead"].as_bool() == true) return Truth::no;
    const auto point = is_self ? self_map_position(context) : ally_point(position, context);
    return point ? is_in_area(*point, area, context.player.team) : Truth::unknown;
}

std::optional<std::string_view> allied_jungler_half(const ConditionContext& context) {
    const auto point =
        context.pass.role == MatchRole::jungle ? self_map_position(context) : ally_point("JUNGLE", context);
    // The team can stay empty because it is used for "enemy_half" alone.
    const Truth is_lower = point ? is_in_area(*point, "lower_half", "") : Truth::unknown;
    if (is_lower == Truth::unknown) return {};
    return is_lower == Truth::yes ? "lower" : "upper";
}

std::optional<std::string_view> lane_half(std::string_view lane) {
    if (lane == "top") return "upper";
    return lane == "bot" ? std::optional<std::string_view>("lower") : std::nullopt;
}

const LivePlayer* find_enemy_at(std::string_view position, const ConditionContext& context) {
    return context.pass.match.enemy_in(match_role_named(position));
}

}
