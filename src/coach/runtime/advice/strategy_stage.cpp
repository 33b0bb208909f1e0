/*
 * Decides on a tick whether a support gets strategic advice. Cheap checks come first, then the
 * match plan and the game id are fetched, and the observation is put together without the live
 * lock. Under the lock it is fed to the pilot's tracking, which says whether to prepare a decision
 * and whether advice may be given now. Both requests are sent after the lock is released.
 */
#include "coach/runtime/advice/strategy_stage.hpp"
#include "coach/advice/level_six.hpp"
#include "coach/advice/strategy_planner.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/jungle/jungle_status.hpp"
#include "coach/runtime/advice/strategic_tip_request.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::coach {

namespace {

// An empty object counts as missing, so a plan with neither a coach plan nor a session profile in
// it ends the stage.
bool is_there(const Json& document) { return document.is_object() && !document.empty(); }

SupportPilotObservation observe(const CoachServices& services, const TickView& tick, std::int64_t game_id,
                                std::uint64_t now_ms) {
    const std::string champion = strategy_focus_champion(tick.role, tick.match, tick.client_context);
    const Json self = self_resource_frame(tick.match);
    const SharedJson screen = usable_ostrel_observation(services, tick, champion);
    auto seen = observe_support_pilot({.window_key = std::to_string(game_id),
                                       .game_time = tick.game_time,
                                       .champion = champion,
                                       .team = team_label(tick.match.own_team),
                                       .self = self,
                                       .observation = screen,
                                       .now_ms = now_ms});
    const LivingPlayers living = count_living_players(tick.match);
    // The counts of living players are added to the fact that the pilot has just made, before
    // tracking sees it.
    seen.fact.set("team", Json::object({{"allyAlive", living.own}, {"enemyAlive", living.enemy}}));
    return seen;
}

// The plan and the tasks that advice must fit
Json binding(const bridge::MatchPlan& plan, const Json& quest_state) {
    // The tasks may come under either spelling; without them the revision is made from a null
    // document.
    const Json* tasks = first_object_field(quest_state, {"tasksById", "tasks_by_id"});
    // Both documents are written into one array, so a change in either one gives a different text
    // to make the revision from.
    std::string both = JsonWriter().array().value(plan.coach_plan).value(plan.session_profile).end().text();
    return Json::object(
        {{"mainlineRevision", support_pilot_revision(std::move(both))},
         {"taskRevision", support_pilot_revision(compact_task_records(tasks ? *tasks : Json()).to_text())}});
}

StrategicTipMemory recall(const CoachLiveState& state) {
    return {.quest_state = state.quests.last_quest_state,
            .events = build_coach_event_context(state.advisor),
            .status = state.shown.last_light};
}

}

void run_strategic_tip_stage(CoachRuntime& coach, const TickView& tick) {
    constexpr double first_tip = 30;  // seconds
    const CoachServices& services = coach.services;
    const std::uint64_t now = coach.now_ms();
    if (tick.game_time < first_tip || tick.role != MatchRole::support) return;
    // The end is exclusive: at enabled_until_ms itself the pilot is off already.
    if (now >= coach.live.lock()->support_pilot.enabled_until_ms || !has_lane_authority(tick.client_context)) return;
    const bridge::MatchPlan plan = bridge::current_match_plan(services.bridge);
    const auto game_id = bridge::current_game_id(services.bridge);
    if ((!is_there(plan.coach_plan) && !is_there(plan.session_profile)) || !game_id) return;

    // The lock is held for this statement alone; the observation below is made without it.
    const StrategicTipMemory memory = recall(*coach.live.lock());
    SupportPilotObservation seen = observe(services, tick, *game_id, now);
    seen.fact.set("binding", binding(plan, memory.quest_state));
    std::optional<Json> prepared;
    std::vector<SupportPilotEvent> noticed;
    bool may_advise = false;
    {
        // Tracking, the block, the window and the pending events are read under one lock, so they
        // belong to the same state of the pilot.
        const auto state = coach.live.lock();
        SupportPilotState& pilot = state->support_pilot;
        if (track_support_pilot(pilot, state->support_pilot_tracking, std::move(seen), now))
            prepared = build_support_pilot_block(pilot, "support-pilot-prepare");
        // This is asked after tracking, so it takes in the observation of this tick.
        may_advise = support_pilot_window_open(pilot, now);
        noticed = pilot.pending_events;
    }
    // Preparing doesn't wait for the window: a block may go out on a tick that ends on the next
    // line.
    if (prepared) prepare_strategic_tip(coach, tick, *std::move(prepared), memory);
    if (!may_advise) return;

    const Json policy = bridge::live_policy_context(services.bridge);
    // The planned trigger is one candidate beside the events noticed under the lock. If neither
    // gives a trigger, nothing is asked.
    const auto trigger = choose_strategic_trigger(
        tick, noticed,
        plan_strategic_trigger(tick,
                               {policy, plan.coach_plan, plan.session_profile, memory.quest_state, memory.status}));
    if (trigger) request_strategic_tip(coach, tick, *trigger, memory);
}

}
