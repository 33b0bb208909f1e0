/*
 * Gathers what a quest plan is made from into one context document: the player's role and
 * difficulty, the coach's plan, the lane assignments and the live state of the match. The other
 * functions work on that document: carry_over_post_laning_mode adds the mode of an earlier plan,
 * quest_request_key reduces it to the parts that set one request apart from another, and
 * allows_quest_plan tells whether it holds enough to ask for a plan.
 */
#include "coach/quests/plan_context.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "coach/context/game_key.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/context/lane_candidate_matrix.hpp"
#include "coach/context/lcu_snapshot.hpp"
#include "coach/quests/live_game_state.hpp"
#include "coach/quests/quest_plan.hpp"

namespace tarnivel::coach {

namespace {

// A live state that is null, as for a player without a team, stays null and gets no signals.
void attach_post_laning_signals(Json& live_state, const Json& signals) {
    if (!live_state.is_object() || signals.empty()) return;
    set_both(live_state, "postLaningRuntimeSignals", "post_laning_runtime_signals", signals);
    set_both(live_state, "runtimeRollingSignals", "runtime_rolling_signals", signals);
    // These three are also lifted to the top level of the live state. A signal that is null adds
    // no key there, though it remains inside the bundle above.
    for (const auto& [camel, snake] :
         {std::pair("lanePressureRollingStats", "lane_pressure_rolling_stats"),
          std::pair("jungleLiveState", "jungle_live_state"), std::pair("enemyJungleTracking", "enemy_jungle_tracking")})
        if (const Json& signal = signals[camel]; !signal.is_null()) set_both(live_state, camel, snake, signal);
}

// The first meaningful id wins: the one passed in, then the snapshot, the client context in both
// spellings, and the line-up. If none is found, the fixed "runtime_game" stands in, so the id is
// never empty.
std::string game_id_of(const QuestPlanInputs& inputs, const Json& line_up) {
    const Json& context = inputs.tick.client_context;
    const Json current = positive(inputs.game_id);
    std::string id = first_meaningful_text(
        {current, inputs.tick.snapshot["gameData"]["gameId"], context["matchContext"]["match"]["gameId"],
         context["match_context"]["match"]["game_id"], line_up["matchContext"]["match"]["gameId"]});
    return id.empty() ? "runtime_game" : id;
}

bool is_plan_given(const Json& document) { return document.is_object() && !document.empty(); }

}

Json build_quest_plan_context(const QuestPlanInputs& inputs) {
    const TickView& tick = inputs.tick;
    const Json line_up = build_lcu_live_snapshot(tick.match);
    // What the client context holds goes before the line-up built from the live match, which only
    // fills the gaps.
    auto known = [&](Keys keys, std::string_view fallback) {
        const Json* found = first_member(tick.client_context, keys);
        return found ? *found : line_up[fallback];
    };
    Json live_state = build_post_laning_live_game_state(tick.match, tick.game_time);
    // Has to happen before the live state is put into the context, where it is stored under two
    // keys.
    attach_post_laning_signals(live_state, inputs.runtime_signals);

    const Json difficulty = inputs.difficulty;
    Json context = Json::object({
        {"role", match_role_label(tick.role)},
        {"map", "SUMMONERS_RIFT"},
        {"phase", inputs.phase},
        {"difficulty", difficulty},
        {"settings", Json::object({{"questDifficulty", difficulty}, {"quest_difficulty", difficulty}})},
        {"live",
         Json::object({{"gameTime", tick.game_time},
                       {"activePlayer", tick.match.me() ? *tick.match.me()->record : tick.snapshot["activePlayer"]}})},
    });
    set_both(context, "gameId", "game_id", game_id_of(inputs, line_up));
    set_both(context, "questDifficulty", "quest_difficulty", difficulty);
    set_both(context, "gameTime", "game_time", tick.game_time);
    set_both(context, "coachPlan", "coach_plan", inputs.coach_plan);
    set_both(context, "coachSessionProfile", "coach_session_profile", inputs.coach_session_profile);
    set_both(context, "matchContext", "match_context", known({"matchContext", "match_context"}, "matchContext"));
    set_both(context, "myLaneAssignments", "my_lane_assignments", known({"myLaneAssignments"}, "myLaneAssignments"));
    set_both(context, "enemyLaneAssignments", "enemy_lane_assignments",
             known({"enemyLaneAssignments"}, "enemyLaneAssignments"));
    set_both(context, "runtimeLineupSource", "runtime_lineup_source",
             line_up.is_null() ? "lcu_snapshot" : "liveclientdata.allgamedata.allPlayers.position");
    set_both(context, "liveGameState", "live_game_state", live_state);
    return context;
}

// The bundle for the runtime signals of build_quest_plan_context. A part may be null;
// attach_post_laning_signals later looks up the three parts by their camelCase keys, so those must
// stay the same in both places.
Json build_post_laning_signals(const Json& lane_pressure, const Json& jungle_state, const Json& jungle_tracking) {
    Json signals = Json::object({{"source", "tarnivel_runtime_signals"}});
    set_both(signals, "schemaVersion", "schema_version", "post_laning_runtime_signals_v1");
    set_both(signals, "lanePressureRollingStats", "lane_pressure_rolling_stats", lane_pressure);
    set_both(signals, "jungleLiveState", "jungle_live_state", jungle_state);
    set_both(signals, "enemyJungleTracking", "enemy_jungle_tracking", jungle_tracking);
    return signals;
}

// Takes the first place in the plan's evidence that holds one of the three known modes and writes
// it as the previous mode into both spellings of the live state. Without such a mode the context
// stays as it was.
void carry_over_post_laning_mode(Json& context, const Json& plan) {
    const Json& evidence = plan["evidence"];
    for (const Json* mode : {&evidence["postLaningMode"], &evidence["post_laning_mode"],
                             &evidence["postLaningSituation"]["mode"], &evidence["post_laning_situation"]["mode"]}) {
        // An unknown or missing mode doesn't end the search; the next place is tried.
        if (!one_of(*mode, {"even_objective_setup", "lead_conversion", "behind_crossmap"})) continue;
        for (const char* key : {"liveGameState", "live_game_state"})
            if (std::as_const(context)[key].is_object())
                set_both(context.member(key), "previousMode", "previous_mode", *mode);
        return;
    }
}

// Equal keys mean that the same plan would be asked for. Game time, game id and the previous mode
// are left out, so a change in those alone doesn't alter the key.
std::string quest_request_key(const Json& context) {
    // The coach plan's matrix goes before the one in the session profile; with neither, the key
    // holds null.
    const Json* matrix = lane_candidate_matrix(context["coachPlan"]);
    if (!matrix) matrix = lane_candidate_matrix(context["coachSessionProfile"]);
    // In other phases the fingerprint is null, so the live state can't change the key there.
    const bool is_post_laning = context["phase"].as_text() == post_laning_plan;
    return Json::object({
                            {"role", context["role"]},
                            {"phase", context["phase"]},
                            {"questDifficulty", context["questDifficulty"]},
                            {"matrix", matrix ? *matrix : Json()},
                            {"postLaningSituationFingerprint",
                             is_post_laning ? context["liveGameState"]["fingerprint"] : Json()},
                            {"myLaneAssignments", context["myLaneAssignments"]},
                            {"enemyLaneAssignments", context["enemyLaneAssignments"]},
                        })
        .to_text();
}

// Either coach document is enough if it is an object with content. Without one, the lane
// assignments of both teams must be complete; one team's don't suffice.
bool allows_quest_plan(const Json& context) {
    return is_plan_given(context["coachPlan"]) || is_plan_given(context["coachSessionProfile"]) ||
           (lane_assignments_complete(context["myLaneAssignments"]) &&
            lane_assignments_complete(context["enemyLaneAssignments"]));
}

}
