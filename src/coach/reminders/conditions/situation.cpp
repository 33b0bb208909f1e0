/*
 * Answers conditions on who and what is near the player, from the presence that
 * observed_alive_state gives, and tells whether the enabled rules need the map for it.
 * nearby_count works with a position that is only roughly known and compares ranges, while
 * base_area and near_enemy_structure ask for an exact one. Without a presence these three answer
 * unknown.
 */
#include "coach/reminders/conditions/situation.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/facts/local_presence.hpp"
#include "coach/reminders/conditions/buildings.hpp"
#include "coach/reminders/conditions/rule_metrics.hpp"
#include "coach/reminders/conditions/state_conditions.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

// A number that is only known to lie between two others
Truth compare_range(double low, double high, const Json& condition) {
    const auto value = condition["value"].as_f64();
    const std::string_view compare = text_of(condition["compare"]);
    if (!value || (compare != "gte" && compare != "lte")) return Truth::unknown;
    // A range of 2 to 4 with "gte" gives yes for 2, unknown for 3 and no for 5. For "lte" the high
    // end has to pass to be sure, and the low end to be possible.
    const bool surely = compare == "gte" ? low >= *value : high <= *value;
    const bool perhaps = compare == "gte" ? high >= *value : low <= *value;
    return surely ? Truth::yes : perhaps ? Truth::unknown : Truth::no;
}

Truth count_nearby(const Json& condition, const LocalPresence& presence) {
    const std::string_view metric = text_of(condition["metric"]);
    // The listed players are the lower bound and the reported counts the upper one. Taking the
    // larger of both keeps a range from turning upside down when a count lags behind its list.
    const auto allies = static_cast<double>(presence.present_allies.size()),
               enemies = static_cast<double>(presence.near_enemies.size());
    const auto most_allies = std::max(allies, static_cast<double>(presence.ally_count)),
               most_enemies = std::max(enemies, static_cast<double>(presence.enemy_count));
    // Allies are answered before the check of the radius, so a rough position doesn't stop this
    // metric.
    if (metric == "allies") return compare_range(allies, most_allies, condition);
    // Where the player himself is only about known, who is near him can't be told of enemies.
    if (presence.self_radius > 0) return Truth::unknown;
    if (metric == "visible_enemies") return compare_range(enemies, most_enemies, condition);
    // Other metrics are taken as allies minus enemies. The low end pairs the fewest allies with
    // the most enemies: 2 to 3 allies against 1 to 2 enemies give 0 to 2.
    return compare_range(allies - most_enemies, most_allies - enemies, condition);
}

std::string_view subject_team(const Json& condition, std::string_view own_team) {
    // A team other than "my" means the opposing side.
    if (text_of(condition["team"]) == "my") return own_team;
    return own_team == "ORDER" ? "CHAOS" : "ORDER";
}

// Who is near the player, where the map shows it
std::optional<LocalPresence> presence_around_player(const ConditionContext& context) {
    const LiveMatch& match = context.pass.match;
    if (match.map != GameMap::rift) return {};
    return observed_alive_state(match, context.pass.receipt, context.pass.now_ms, context.pass.tracks);
}

// The same, where it shows exactly where he is
std::optional<LocalPresence> presence_at_player(const ConditionContext& context) {
    auto presence = presence_around_player(context);
    // A radius above 0 means a rough position, which could lie on either side of an area's edge.
    if (presence && presence->self_radius > 0) presence.reset();
    return presence;
}

template <class Test>
bool any_rule_asks(const Json& rules, Test test) {
    // A rule counts only when "enabled" is plainly true; a missing field is taken as off.
    return std::ranges::any_of(rules.items(), [&](const Json& rule) {
        return rule["enabled"].as_bool() == true && std::ranges::any_of(rule["conditions"].items(), test);
    });
}

}

ConditionAnswer holds::nearby_count(const Json& condition, const ConditionContext& context) {
    const auto presence = presence_around_player(context);
    return {presence ? count_nearby(condition, *presence) : Truth::unknown};
}

ConditionAnswer holds::base_area(const Json& condition, const ConditionContext& context) {
    const auto presence = presence_at_player(context);
    if (!presence) return {};
    return {truth_of(in_team_base_area(subject_team(condition, context.player.team), presence->at))};
}

ConditionAnswer holds::near_enemy_structure(const Json& condition, const ConditionContext& context) {
    const auto presence = presence_at_player(context);
    if (!presence) return {};
    return {near_team_structure(buildings_of(context.pass.match), subject_team(condition, context.player.team),
                                presence->at)};
}

bool rules_use_map_state(const Json& rules) {
    return any_rule_asks(rules, [](const Json& condition) { return nature_of(condition_kind(condition)).needs_map; }) ||
           std::ranges::any_of(rules.items(), [](const Json& rule) {
               // Health bars are asked about separately, because a rule can need them for its text
               // even when none of its conditions needs the map.
               const NeededBars bars = needed_bars(rule);
               return rule["enabled"].as_bool() == true && (bars.allies || bars.enemies);
           });
}

bool rules_use_enemy_jungler_seen(const Json& rules) {
    return any_rule_asks(
        rules, [](const Json& condition) { return condition_kind(condition) == ConditionKind::enemy_jungler_seen; });
}

}
