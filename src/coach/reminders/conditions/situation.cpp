#include "coach/reminders/conditions/situation.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/facts/local_presence.hpp"
#include "coach/reminders/conditions/alive.hpp"
#include "coach/reminders/conditions/buildings.hpp"
#include "coach/reminders/conditions/rule_metrics.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

// A number that is only known to lie between two others
Truth compare_range(double low, double high, const Json& condition) {
    const auto value = condition["value"].as_f64();
    const std::string_view compare = text_of(condition["compare"]);
    if (!value || (compare != "gte" && compare != "lte")) return Truth::unknown;
    const bool surely = compare == "gte" ? low >= *value : high <= *value;
    const bool perhaps = compare == "gte" ? high >= *value : low <= *value;
    return surely ? Truth::yes : perhaps ? Truth::unknown : Truth::no;
}

Truth nearby_count(const Json& condition, const LocalPresence& presence) {
    const std::string_view metric = text_of(condition["metric"]);
    const auto allies = static_cast<double>(presence.present_allies.size()),
               enemies = static_cast<double>(presence.near_enemies.size());
    const auto most_allies = std::max(allies, static_cast<double>(presence.ally_count)),
               most_enemies = std::max(enemies, static_cast<double>(presence.enemy_count));
    if (metric == "allies") return compare_range(allies, most_allies, condition);
    // Where the player himself is only about known, who is near him can't be told of enemies.
    if (presence.self_radius > 0) return Truth::unknown;
    if (metric == "visible_enemies") return compare_range(enemies, most_enemies, condition);
    return compare_range(allies - most_enemies, most_allies - enemies, condition);
}

std::string_view subject_team(const Json& condition, std::string_view own_team) {
    if (text_of(condition["team"]) == "my") return own_team;
    return own_team == "ORDER" ? "CHAOS" : "ORDER";
}

Truth by_presence(const Json& condition, const ConditionContext& context) {
    const LiveMatch& match = context.pass.match;
    if (match.map != GameMap::rift) return Truth::unknown;
    const auto presence = observed_alive_state(match, context.pass.receipt, context.pass.now_ms, context.pass.tracks);
    if (!presence) return Truth::unknown;
    const std::string_view kind = text_of(condition["kind"]);
    if (kind == "nearby_count") return nearby_count(condition, *presence);
    if (presence->self_radius > 0) return Truth::unknown;
    const std::string_view team = subject_team(condition, context.player.team);
    if (kind == "base_area") return truth_of(in_team_base_area(team, presence->at));
    return near_team_structure(buildings_of(context.pass.match), team, presence->at);
}

template <class Test>
bool any_rule_asks(const Json& rules, Test test) {
    return std::ranges::any_of(rules.items(), [&](const Json& rule) {
        return rule["enabled"].as_bool() == true && std::ranges::any_of(rule["conditions"].items(), test);
    });
}

}

ConditionAnswer evaluate_situation_condition(const Json& condition, const ConditionContext& context,
                                             LifeHistory& history) {
    const std::string_view kind = text_of(condition["kind"]);
    if (kind == "roster") return evaluate_roster(condition, context);
    if (kind == "recent_structure_kill") return {evaluate_recent_structure_kill(condition, context)};
    if (condition_needs_map_state(condition)) return {by_presence(condition, context)};
    return evaluate_alive_condition(condition, context, history);
}

bool condition_needs_map_state(const Json& condition) {
    return one_of(condition["kind"], {"base_area", "self_travel", "nearby_count", "lane_over_river", "ally_lane_state",
                                      "objective_reach", "enemy_jungler_seen", "enemy_jungler_reach",
                                      "near_enemy_structure", "enemy_jungler_unseen", "self_arrive_before_spawn"});
}

bool rules_use_map_state(const Json& rules) {
    const bool is_asked = any_rule_asks(rules, [](const Json& condition) {
        return condition_needs_map_state(condition) ||
               one_of(condition["kind"], {"self_area", "lane_wave", "ally_area", "local_count", "wave_moving",
                                          "self_left_home", "local_fight_odds", "enemy_role_unseen",
                                          "enemy_sighted_area", "enemy_unseen_count", "enemy_vitals"});
    });
    return is_asked || std::ranges::any_of(rules.items(), [](const Json& rule) {
               return rule["enabled"].as_bool() == true && text_uses_vitals_placeholders(rule);
           });
}

bool rules_use_enemy_jungler_seen(const Json& rules) {
    return any_rule_asks(rules,
                         [](const Json& condition) { return text_of(condition["kind"]) == "enemy_jungler_seen"; });
}

}
