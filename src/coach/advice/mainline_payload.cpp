/*
 * Gathers what is known of the match into the one document that the backend gets.
 * build_strategic_context() takes line-ups and heroes from the client context, falls back on the
 * live match for the player's own hero, and nests everything about the moment under "context",
 * together with the plan, profile and notes kept in the bridge. tell_of_turning_point() then
 * rewrites parts of that same document, so it has to run after the build. Absent values mostly go
 * out as null rather than stopping the build, because a match that is still loading has little to
 * tell.
 */
#include "coach/advice/mainline_payload.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_champions.hpp"
#include "base/game/patch_version.hpp"
#include "coach/advice/role_policies.hpp"
#include "coach/context/live_rune_context.hpp"
#include "coach/context/mainline_phase.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/jungle/jungle_status.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/match_documents.hpp"

namespace tarnivel::coach {

namespace {

// The position in ranks follows the letters, so ranks[3] is told as "R". A skill without a known
// rank is left out of the object instead of being told as null.
Json learned_skills(const OwnState& own) {
    constexpr std::string_view skills = "QWER";
    Json learned = Json::object();
    for (std::size_t i = 0; i < skills.size(); ++i)
        if (own.ranks[i]) learned.set(skills.substr(i, 1), *own.ranks[i]);
    return learned;
}

Json match_setup(const LiveMatch& match) {
    const Json& told = match.told();
    // Before the game has told anything the whole setup is null, so the backend doesn't take a set
    // of empty fields for a real one. Later the player may still be unknown, and then myHero alone
    // is null.
    if (told.is_null()) return {};
    const LivePlayer* me = match.me();
    return Json::object({{"source", "liveclientdata"},
                         {"myHero", me ? Json(me->champion_name) : Json()},
                         {"runes", build_live_rune_context(match)},
                         {"learnedSkills", learned_skills(match.own)},
                         {"ownRunes", told["activePlayer"]["fullRunes"]["generalRunes"]}});
}

// Of the player who has the role, else the one that the payload names itself; empty when neither is known.
std::string hero_of(const Json& line_up, std::string_view role, const Json& named) {
    std::string hero = payload_champion_name(line_up[role]);
    return hero.empty() ? payload_champion_name(named) : hero;
}

// Three sources in order: the lane assignment of the role, the hero named by the client, and the
// player in the live match. When all fail the result is an empty string, whereas enemy_hero() says
// "None".
std::string own_hero(const TickView& tick) {
    std::string hero =
        hero_of(tick.client_context["myLaneAssignments"], match_role_label(tick.role), tick.client_context["myHero"]);
    if (!hero.empty()) return hero;
    return tick.match.me() ? std::string(tick.match.me()->champion_name) : "";
}

// There is no fallback on the live match here: without an assignment or a named enemy the answer
// is the word "None".
std::string enemy_hero(const Json& client_context, std::string_view role) {
    std::string hero = hero_of(client_context["enemyLaneAssignments"], role, client_context["enemyHero"]);
    return hero.empty() ? "None" : hero;
}

// An object without members becomes null, so that "nothing kept" has one form for the reader.
// Other kinds of value pass as they are.
Json unless_empty(const Json& document) { return document.is_object() && document.empty() ? Json() : document; }

void add_kept_documents(const CoachServices& services, Json& context) {
    // One lock covers the three reads, so plan, profile and notes are of the same moment. It is
    // held until the function returns; keep slow work out of here.
    const auto documents = services.bridge.area<bridge::MatchDocuments>().lock();
    context.set("coachPlan", unless_empty(documents->coach_plan));
    context.set("coachSessionProfile", unless_empty(documents->coach_session_profile));
    context.set("coachNotes", documents->coach_notes);
}

Json match_context(const CoachServices& services, const TickView& tick, std::string_view phase, const Json& events) {
    const LivingPlayers living = count_living_players(tick.match);
    // Rounded once and told twice, under teamState and economyState, so the two can't differ. What
    // goes out as goldDiff is the result of team_power_diff(), not a sum of gold made here.
    const std::int64_t power_lead = rounded_i64(team_power_diff(tick.match));
    Json context = Json::object(
        {{"opening_brief", true},
         {"coachEventContext", events},
         {"recentEvents", events["events"]},
         {"mainline_phase", mainline_phase_key(phase)},
         {"patch", played_patch(tick.match)},
         {"betaCoachFeatures", load_runtime_features(services.settings)},
         {"mainline_trigger_phase", phase},
         {"game_time", tick.game_time},
         {"matchSetup", match_setup(tick.match)},
         {"currentState", self_resource_frame(tick.match)},
         {"teamState",
          Json::object({{"allyAlive", living.own}, {"enemyAlive", living.enemy}, {"goldDiff", power_lead}})},
         {"economyState", Json::object({{"goldDiff", power_lead}, {"currentGold", tick.match.own.gold}})},
         {"objectiveState", Json::object({{"phase", phase}, {"note", "phase_triggered_mainline_update"}})},
         {"matchContext", tick.client_context["matchContext"]},
         {"laneAuthority", tick.client_context["laneAuthority"]}});
    // The kept documents are added last, under keys that the object above doesn't use, so nothing
    // set before is lost.
    add_kept_documents(services, context);
    return context;
}

// Only role and rolePolicy depend on the match; the rest is fixed wording. The gates and the
// fallbacks belong together: a lead alone is no leave to fight, and when a gate fails the plan is
// to choose from the fallbacks.
Json turning_point_policy(const TickView& tick, std::string_view phase) {
    return Json::object(
        {{"purpose",
          "A stable advantage/disadvantage swing changed the game plan; regenerate the persistent mainline for the "
          "next "
          "stage."},
         {"write_as", "follow-up mainline after a turning point"},
         {"role", match_role_label(tick.role)},
         {"role_isolation_policy",
          "Use the current role's turning-point policy only. Do not apply another lane's duties or a generic all-role "
          "template."},
         {"rolePolicy", turning_point_role_policy(tick.role, phase)},
         {"advantage_policy",
          "Being ahead after a turning point is not unconditional teamfight permission. Treat it as permission to look "
          "for higher-value attempts only after the gates are met."},
         {"teamfight_permission_gates",
          Json::array({"mid_or_side_lane_priority_before_resource", "vision_line_established_by_safe_path",
                       "key_enemy_carry_can_be_reached_or_enemy_mispositioned",
                       "teammates_can_follow_or_numbers_advantage_exists",
                       "key_enemy_threats_filtered_or_cooldowns_accounted_for"})},
         {"fallback_when_gates_fail", Json::array({"trade_opposite_side", "take_empty_resource_or_tower_value",
                                                   "look_for_pick_before_contest", "reset_and_keep_scaling"})},
         {"do_not_say", Json::array({"计划偏离", "窗口断了", "主线崩了"})}});
}

}

Json build_strategic_context(const CoachServices& services, const TickView& tick, std::string_view phase,
                             const Json& events) {
    const Json& client = tick.client_context;
    // find() gives a pointer, so a context without "rank" can be told from one that has it;
    // "Platinum" stands in for the absent one.
    const Json* rank = client.find("rank");
    // The result of lock() on DraftChoices is a temporary that lives until this whole return
    // statement ends, so it is still there when match_context() locks MatchDocuments. Code that
    // needs both areas at once should take them in this order.
    return Json::object({{"mode", "team"},
                         {"myTeam", ordered_role_values(client["myTeam"], client["myLaneAssignments"])},
                         {"enemyTeam", ordered_role_values(client["enemyTeam"], client["enemyLaneAssignments"])},
                         {"userRole", match_role_label(tick.role)},
                         {"myHero", own_hero(tick)},
                         {"enemyHero", enemy_hero(client, match_role_label(tick.role))},
                         {"rank", rank ? *rank : "Platinum"},
                         {"myLaneAssignments", role_keyed_champions(client["myLaneAssignments"])},
                         {"enemyLaneAssignments", role_keyed_champions(client["enemyLaneAssignments"])},
                         {"stylePreference", services.bridge.area<bridge::DraftChoices>().lock()->style_preference},
                         {"enable_ai", true},
                         {"context", match_context(services, tick, phase, events)}});
}

void tell_of_turning_point(Json& payload, const TickView& tick, std::string_view phase, const Json& turning_point) {
    // Looked at through const first, and the payload stays untouched when it has no context object
    // to write into.
    if (!std::as_const(payload)["context"].is_object()) return;
    Json& context = payload.member("context");
    set_both(context, "mainlineUpdateReason", "mainline_update_reason", "turning_point");
    // "mid" becomes "mid_turning_point". This replaces the plain phase that match_context() put
    // under mainline_trigger_phase, while mainline_phase keeps its value.
    set_both(context, "mainlineTriggerPhase", "mainline_trigger_phase", std::string(phase) + "_turning_point");
    set_both(context, "forceMainlineRefresh", "force_mainline_refresh", true);
    set_both(context, "turningPoint", "turning_point", turning_point);
    context.set("turningPointPolicy", turning_point_policy(tick, phase));
    // By now the context already has the turning point, so a missing objectiveState costs only the
    // two fields below.
    if (!std::as_const(context)["objectiveState"].is_object()) return;
    Json& objectives = context.member("objectiveState");
    // Takes the place of the note "phase_triggered_mainline_update", which would otherwise
    // contradict the update reason set above. The phase beside it stays.
    objectives.set("note", "turning_point_mainline_update");
    objectives.set("turningPoint", turning_point);
}

}
