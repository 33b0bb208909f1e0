/*
 * Sends a condition, by its kind, to the function that can answer it from the present moment, and
 * hands the answer on. Kinds that can't be answered this way are named at the end of the switch
 * and come out as unknown. Since there is no default, compilers that warn about unhandled enum
 * values can point to a kind that was added but not routed.
 */
#include "coach/reminders/conditions/state_conditions.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/alive.hpp"
#include "coach/reminders/conditions/buildings.hpp"
#include "coach/reminders/conditions/flash_down.hpp"
#include "coach/reminders/conditions/lane_wave.hpp"
#include "coach/reminders/conditions/minion_waves.hpp"
#include "coach/reminders/conditions/roam.hpp"
#include "coach/reminders/conditions/situation.hpp"

namespace tarnivel::coach {

// The history is passed on only for the kinds about a lead in living players, and the aim only for
// enemy_jungler_unseen and lane_over_river. For other kinds neither changes the answer.
ConditionAnswer state_asked_for(const Json& condition, const ConditionContext& context, LifeHistory& history,
                                RuleAim aim) {
    using Kind = ConditionKind;
    switch (condition_kind(condition)) {
        // These three share one function, which gets the whole condition and so can still tell the
        // kinds apart.
        case Kind::alive_advantage:
        case Kind::alive_diff:
        case Kind::alive_lead_ending:
            return evaluate_alive_lead(condition, context, history);
        case Kind::life_state:
        case Kind::respawn_within:
            return evaluate_lives(condition, context);
        // The answer can bring facts along, such as the champions found for "fast_arrival", so it
        // is returned whole and not just its truth.
        case Kind::roster:
            return evaluate_roster(condition, context);
        case Kind::recent_structure_kill:
            return {evaluate_recent_structure_kill(condition, context)};
        case Kind::structure_state:
            return evaluate_structure_state(condition, context);
        case Kind::flash_down:
            return evaluate_flash_down(condition, context);
        case Kind::cannon_wave:
            return evaluate_cannon_wave(condition, context);

        // These three rest on the player's place on the map and stay unknown while it can't be
        // told. Only nearby_count makes do with a rough one.
        case Kind::base_area:
            return holds::base_area(condition, context);
        case Kind::near_enemy_structure:
            return holds::near_enemy_structure(condition, context);
        case Kind::nearby_count:
            return holds::nearby_count(condition, context);
        // The same check serves self_area and ally_area. Here the position comes from the player's
        // role in this pass, below it comes from the condition.
        case Kind::self_area:
            return holds::area(match_role_label(context.pass.role), condition, context);
        case Kind::ally_area:
            return holds::area(text_of(condition["position"]), condition, context);
        // Nothing of the condition is passed on here, nor for stakes, ally_ganked, opp_new_items
        // and self_left_home: the kind alone says what is asked.
        case Kind::self_carry:
            return holds::self_carry(context);
        case Kind::objective_state:
            return holds::objective_state(condition, context);
        case Kind::stakes:
            return holds::stakes(context);
        case Kind::lane_wave:
            return evaluate_lane_wave_condition(condition, context);

        // Of these four, ally_ganked goes through the match's events itself. The other three only
        // look up readings that note_teaching_moments writes, so it has to run before them.
        case Kind::ally_ganked:
            return holds::ally_ganked(context);
        case Kind::opp_new_items:
            return holds::opponent_new_items(context);
        case Kind::self_left_home:
            return holds::self_left_home(context);
        case Kind::wave_moving:
            return holds::wave_moving(condition, context);

        case Kind::duel_odds:
            return holds::duel_odds(condition, context);
        case Kind::enemy_role_unseen:
            // One kind covers two questions. Only the mode "roam" goes to the roam check; another
            // mode, or none, asks whether the role is unseen.
            return text_of(condition["mode"]) == "roam" ? evaluate_roam_condition(condition, context)
                                                        : holds::enemy_role_unseen(condition, context);
        case Kind::enemy_sighted_area:
            return holds::enemy_sighted_area(condition, context);
        case Kind::enemy_unseen_count:
            return holds::enemy_unseen_count(condition, context);
        case Kind::enemy_vitals:
            return holds::enemy_vitals(condition, context);
        case Kind::local_count:
            return holds::local_count(condition, context);
        case Kind::local_fight_odds:
            return holds::local_fight_odds(condition, context);

        case Kind::ally_lane_state:
            return holds::ally_lane_state(condition, context);
        case Kind::enemy_jungler_reach:
            return holds::enemy_jungler_reach(condition, context);
        case Kind::enemy_jungler_seen:
            return holds::enemy_jungler_seen(condition, context);
        case Kind::enemy_jungler_unseen:
            // The aim is handed on because a rule that tells the jungler to stay near allies may
            // have to be judged differently from others while his opponent is out of sight.
            return holds::enemy_jungler_unseen(condition, context, aim);
        case Kind::jungle_call:
            return holds::jungle_call(condition, context);
        case Kind::lane_over_river:
            return holds::lane_over_river(condition, context, aim);
        case Kind::objective_reach:
            return holds::objective_reach(condition, context);
        case Kind::self_arrive_before_spawn:
            return holds::self_arrive_before_spawn(condition, context);
        case Kind::self_travel:
            return holds::self_travel(condition, context);
        case Kind::self_vitals:
            return holds::self_vitals(condition, context);

        // Named one by one instead of being caught by a default, so that leaving a kind out stays
        // a visible choice. A kind moved up from here also needs its own return, or it would fall
        // through.
        case Kind::at_time:
        case Kind::before_time:
        case Kind::death:
        case Kind::event:
        case Kind::game_phase:
        case Kind::interval:
        case Kind::item:
        case Kind::objective_spawn:
        case Kind::opening_once:
        case Kind::resource_call:
        case Kind::respawn:
        case Kind::reviewed_teaching:
        case Kind::stat:
        case Kind::team_diff:
        case Kind::unknown:
            break;
    }
    // Unknown rather than no: a caller must not take a kind that wasn't judged here for a
    // condition that failed.
    return {};
}

}
