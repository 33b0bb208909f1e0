#pragma once
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/life_history.hpp"

// Conditions that ask for a state of the match and can be answered from the moment alone, whatever was before.
namespace tarnivel::coach {

// The rule may tell the jungler to stay near allies while his opponent can't be seen.
enum class RuleAim : bool { any, escort };

// Unknown for kinds that rest on what was before: these belong to ConditionEvaluation.
ConditionAnswer state_asked_for(const Json& condition, const ConditionContext& context, LifeHistory& history,
                                RuleAim aim = RuleAim::any);

// What answers one kind each, or a few that are alike
namespace holds {

// battlefield_conditions.cpp
ConditionAnswer duel_odds(const Json& condition, const ConditionContext& context);
ConditionAnswer enemy_role_unseen(const Json& condition, const ConditionContext& context);
ConditionAnswer enemy_sighted_area(const Json& condition, const ConditionContext& context);
ConditionAnswer enemy_unseen_count(const Json& condition, const ConditionContext& context);
ConditionAnswer enemy_vitals(const Json& condition, const ConditionContext& context);
ConditionAnswer local_count(const Json& condition, const ConditionContext& context);
ConditionAnswer local_fight_odds(const Json& condition, const ConditionContext& context);

// jungle_conditions.cpp
ConditionAnswer ally_lane_state(const Json& condition, const ConditionContext& context);
ConditionAnswer enemy_jungler_reach(const Json& condition, const ConditionContext& context);
ConditionAnswer enemy_jungler_seen(const Json& condition, const ConditionContext& context);
ConditionAnswer enemy_jungler_unseen(const Json& condition, const ConditionContext& context, RuleAim aim);
ConditionAnswer jungle_call(const Json& condition, const ConditionContext& context);
ConditionAnswer lane_over_river(const Json& condition, const ConditionContext& context, RuleAim aim);
ConditionAnswer objective_reach(const Json& condition, const ConditionContext& context);
ConditionAnswer self_arrive_before_spawn(const Json& condition, const ConditionContext& context);
ConditionAnswer self_travel(const Json& condition, const ConditionContext& context);
ConditionAnswer self_vitals(const Json& condition, const ConditionContext& context);

// map_state.cpp
ConditionAnswer area(std::string_view position, const Json& condition, const ConditionContext& context);
ConditionAnswer objective_state(const Json& condition, const ConditionContext& context);
ConditionAnswer self_carry(const ConditionContext& context);
ConditionAnswer stakes(const ConditionContext& context);

// situation.cpp, for a player whose place the minimap shows
ConditionAnswer base_area(const Json& condition, const ConditionContext& context);
ConditionAnswer near_enemy_structure(const Json& condition, const ConditionContext& context);
ConditionAnswer nearby_count(const Json& condition, const ConditionContext& context);

// teaching_moments.cpp: simple moments that a coach points out
ConditionAnswer ally_ganked(const ConditionContext& context);
ConditionAnswer opponent_new_items(const ConditionContext& context);
ConditionAnswer self_left_home(const ConditionContext& context);
ConditionAnswer wave_moving(const Json& condition, const ConditionContext& context);

}

}
