#include "coach/advice/mainline_payload.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_champions.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/advice/role_policies.hpp"
#include "coach/backend/mainline_session.hpp"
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

Json learned_skills(const Json& abilities) {
    constexpr std::uint64_t beyond_highest = 7;
    Json learned = Json::object();
    for (const char* skill : {"Q", "W", "E", "R"})
        if (const Json& level = abilities[skill]["abilityLevel"];
            level.as_u64().value_or(beyond_highest) < beyond_highest)
            learned.set(skill, level);
    return learned;
}

Json match_setup(const Json& snapshot, const Json& player) {
    if (snapshot.is_null()) return {};
    const Json& told = snapshot["activePlayer"];
    return Json::object({{"source", "liveclientdata"},
                         {"myHero", player["championName"]},
                         {"runes", build_live_rune_context(snapshot, player)},
                         {"learnedSkills", learned_skills(told["abilities"])},
                         {"ownRunes", told["fullRunes"]["generalRunes"]}});
}

// Of the player who has the role, else the one that the payload names itself; empty when neither is known.
std::string hero_of(const Json& line_up, std::string_view role, const Json& named) {
    std::string hero = payload_champion_name(line_up[role]);
    return hero.empty() ? payload_champion_name(named) : hero;
}

std::string own_hero(const TickView& tick, const Json& player) {
    std::string hero =
        hero_of(tick.client_context["myLaneAssignments"], match_role_label(tick.role), tick.client_context["myHero"]);
    if (!hero.empty()) return hero;
    const auto played = player["championName"].as_text();
    return std::string(played ? *played : text_of(tick.snapshot["activePlayer"]["championName"]));
}

std::string enemy_hero(const Json& client_context, std::string_view role) {
    std::string hero = hero_of(client_context["enemyLaneAssignments"], role, client_context["enemyHero"]);
    return hero.empty() ? "None" : hero;
}

Json unless_empty(const Json& document) { return document.is_object() && document.empty() ? Json() : document; }

void add_kept_documents(const CoachServices& services, Json& context) {
    const auto documents = services.bridge.area<bridge::MatchDocuments>().lock();
    context.set("coachPlan", unless_empty(documents->coach_plan));
    context.set("coachSessionProfile", unless_empty(documents->coach_session_profile));
    context.set("coachNotes", documents->coach_notes);
}

Json match_context(const CoachServices& services, const TickView& tick, std::string_view phase, const Json& player,
                   const Json& events) {
    const Json& snapshot = tick.snapshot;
    const LivingPlayers living = count_team_players_by_death(snapshot, player);
    const std::int64_t gold_diff = rounded_i64(team_power_diff(snapshot, player));
    const Json version = mainline_session_context(services, snapshot);
    Json context = Json::object(
        {{"opening_brief", true},
         {"coachEventContext", events},
         {"recentEvents", events["events"]},
         {"mainline_phase", mainline_phase_key(phase)},
         {"patch", game_patch_version(snapshot, version)},
         {"betaCoachFeatures", load_runtime_features(services.settings)},
         {"mainline_trigger_phase", phase},
         {"game_time", tick.game_time},
         {"matchSetup", match_setup(snapshot, player)},
         {"currentState", self_resource_frame(snapshot, player)},
         {"teamState",
          Json::object({{"allyAlive", living.own}, {"enemyAlive", living.enemy}, {"goldDiff", gold_diff}})},
         {"economyState",
          Json::object({{"goldDiff", gold_diff}, {"currentGold", snapshot["activePlayer"]["currentGold"]}})},
         {"objectiveState", Json::object({{"phase", phase}, {"note", "phase_triggered_mainline_update"}})},
         {"matchContext", tick.client_context["matchContext"]},
         {"laneAuthority", tick.client_context["laneAuthority"]}});
    add_kept_documents(services, context);
    return context;
}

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
    const Json& player = active_player_json(tick.snapshot, client);
    const Json* rank = client.find("rank");
    return Json::object({{"mode", "team"},
                         {"myTeam", ordered_role_values(client["myTeam"], client["myLaneAssignments"])},
                         {"enemyTeam", ordered_role_values(client["enemyTeam"], client["enemyLaneAssignments"])},
                         {"userRole", match_role_label(tick.role)},
                         {"myHero", own_hero(tick, player)},
                         {"enemyHero", enemy_hero(client, match_role_label(tick.role))},
                         {"rank", rank ? *rank : "Platinum"},
                         {"myLaneAssignments", role_keyed_champions(client["myLaneAssignments"])},
                         {"enemyLaneAssignments", role_keyed_champions(client["enemyLaneAssignments"])},
                         {"stylePreference", services.bridge.area<bridge::DraftChoices>().lock()->style_preference},
                         {"enable_ai", true},
                         {"context", match_context(services, tick, phase, player, events)}});
}

void tell_of_turning_point(Json& payload, const TickView& tick, std::string_view phase, const Json& turning_point) {
    if (!std::as_const(payload)["context"].is_object()) return;
    Json& context = payload.member("context");
    set_both(context, "mainlineUpdateReason", "mainline_update_reason", "turning_point");
    set_both(context, "mainlineTriggerPhase", "mainline_trigger_phase", std::string(phase) + "_turning_point");
    set_both(context, "forceMainlineRefresh", "force_mainline_refresh", true);
    set_both(context, "turningPoint", "turning_point", turning_point);
    context.set("turningPointPolicy", turning_point_policy(tick, phase));
    if (!std::as_const(context)["objectiveState"].is_object()) return;
    Json& objectives = context.member("objectiveState");
    objectives.set("note", "turning_point_mainline_update");
    objectives.set("turningPoint", turning_point);
}

}
