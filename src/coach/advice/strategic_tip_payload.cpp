/*
 * Builds the request for a strategic tip from the trigger, the current tick, what is remembered of
 * the match and the documents held by the bridge. The constructor takes its own copies of policy,
 * plan, profile and notes; build() then lays out the request around context(), which gathers the
 * live evidence. Several facts are deliberately put in more than one place.
 * compact_strategic_payload runs last and settles which copy remains, so anything added to the
 * request has to be there before it.
 */
#include "coach/advice/strategic_tip_payload.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"
#include "coach/advice/level_six.hpp"
#include "coach/advice/strategic_payload.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/facts/companion_event.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/monster_kills.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/guidance/lane_pressure.hpp"
#include "coach/jungle/jungle_status.hpp"
#include "coach/jungle/jungler_hypothesis.hpp"
#include "coach/jungle/strategic_context.hpp"
#include "coach/quests/bound_task_context.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/bridge/runtime_evidence.hpp"

namespace tarnivel::coach {

namespace {

// Goes out with the request as aiEvidencePolicy. The sentences are content that the backend
// receives, not labels for this program, so rewording them changes the request.
Json what_a_strategy_may_say() {
    return Json::object(
        {{"identity", "ai_strategy_not_status_light"},
         {"allowed",
          Json::array({"strategic direction for the next 45-180 seconds",
                       "contest/drop/trade/prep conclusions for JUNGLE or SUPPORT objective setup",
                       "TOP-only voidgrubs setup reminders about top wave, health, recall/TP, and top-river boundary",
                       "turning-point replan after a verified rule/status-light or expectation-vs-actual deviation",
                       "expectation-vs-actual comparison between opening mainline and coarse live state",
                       "conditions that must be checked by rules or status lights"})},
         {"forbidden", Json::array({"do not claim current gank/dragon/baron viability from AI-only reasoning",
                                    "do not issue immediate micro commands such as go now, start now, flash now",
                                    "do not treat teammate level-6 spikes as an AI trigger by themselves",
                                    "do not turn expectation-vs-actual deviation into a seconds-level execution call",
                                    "do not convert low-confidence visual evidence into facts",
                                    "do not treat enemy jungle tracking projection as vision or exact hidden position",
                                    "do not imply ally jungle cover or countergank without ally jungle evidence"})},
         {"statusLightBoundary",
          "秒级可行性、突然抓人窗口、当前队友能不能动、此刻能不能直接开资源，只能来自状态灯/规则链路。"}});
}

// A bubble that was already made is used as it is; otherwise one is built from the entry. Null
// without a status.
Json shown_status(const std::optional<StatusLightEntry>& status) {
    if (!status) return {};
    return status->bubble().is_object() ? status->bubble() : build_status_light_payload(*status);
}

// An event for which build_companion_event gives nothing is passed over, so the list may be
// shorter than the match's own, or empty.
std::vector<CompanionEvent> companion_events(const TickView& tick) {
    std::vector<CompanionEvent> events;
    for (const Json& event : normalize_domain_events(tick.match))
        if (auto told = build_companion_event(tick.match, event, tick.role, tick.game_time))
            events.push_back(*std::move(told));
    return events;
}

// Takes the events by value because it sorts them.
void add_companion_events(Json& context, std::vector<CompanionEvent> events) {
    constexpr std::size_t most = 4;
    // Newest first. Being stable, the sort keeps events of the same game time in the order they
    // came in.
    std::ranges::stable_sort(events, std::greater{}, &CompanionEvent::game_time);
    Json recent = Json::array();
    for (const CompanionEvent& event : events | std::views::take(most)) recent.push(event.record);
    context.set("recentCompanionEvents", std::move(recent));
    // Searches all events, not just the four listed above: of six, the oldest is chosen if it is
    // the most important, though it isn't among the recent ones. max_element returns the first of
    // equals, which after the sort is the latest, so this must stay below the sorting.
    const auto first = std::ranges::max_element(events, {}, &CompanionEvent::importance);  // of equals the latest
    context.set("companionEvent", first == events.end() ? Json() : first->record);
}

// Lives for one call only: it keeps references to its arguments.
class StrategicTipPayload {
public:
    StrategicTipPayload(const CoachServices& services, const TickView& tick, const StrategicTrigger& trigger,
                        const StrategicTipMemory& memory)
        : services_(services),
          tick_(tick),
          trigger_(trigger),
          memory_(memory),
          client_(tick.client_context),
          policy_(bridge::live_policy_context(services.bridge)) {
        // From here on the policy can be searched by key and sent without asking whether there was
        // one.
        if (!policy_.is_object()) policy_ = Json::object();
        const bridge::MatchPlan plan = bridge::current_match_plan(services.bridge);
        // The excerpts are taken at once, and the mainline in context() is drawn from them rather
        // than from the full documents. A name that is to appear in the mainline must therefore be
        // in the long list of keys as well as in the short one.
        plan_ = compact_coach_plan(plan.coach_plan);
        profile_ = compact_coach_session_profile(plan.session_profile);
        // The temporary lock lasts to the end of this statement, so the notes are copied while it
        // is held and the copy can be used freely afterwards.
        notes_ = recent_strategy_history(services.bridge.area<bridge::MatchDocuments>().lock()->coach_notes);
    }

    Json build() const {
        const Json* rank = client_.find("rank");
        Json payload = Json::object(
            {{"surface", "overlay"},
             {"role", match_role_label(tick_.role)},
             {"lineup", Json::object({{"ally", first_ten_players(client_["myTeam"])},
                                      {"enemy", first_ten_players(client_["enemyTeam"])}})},
             {"assignments",
              Json::object({{"ally", client_["myLaneAssignments"]}, {"enemy", client_["enemyLaneAssignments"]}})},
             {"runtimeAuthority", lane_authority_context(client_)},
             {"context", context()},
             {"livePolicyContext", policy_},
             {"coachPlan", plan_},
             {"coachSessionProfile", profile_},
             {"coachNotes", notes_},
             {"trigger", trigger_.trigger},
             {"triggerNode", Json::object({{"key", trigger_.key},
                                           {"target", trigger_.target},
                                           {"nodeKind", trigger_.node_kind},
                                           {"rolePolicy", trigger_.role_policy},
                                           {"timeHorizonSec", trigger_.time_horizon_sec},
                                           {"strong6Gate", trigger_.strong6_gate},
                                           {"deviationKind", trigger_.deviation_kind},
                                           {"deviationDirection", trigger_.deviation_direction}})},
             {"game_time", trigger_.game_time},
             {"level", trigger_.level},
             {"gold_diff", rounded_i64(trigger_.power_lead)},
             {"kill_count", 0},
             {"objective", trigger_.objective},
             {"rank", rank ? *rank : "Platinum"},
             {"model_type", "chat"},
             {"responseDetail", "overlay_minimal"},
             {"enable_ai", true}});
        // Has to come last, as it measures the whole request and compares its parts with each
        // other.
        compact_strategic_payload(payload);
        return payload;
    }

private:
    // The shared parts are built first, because later ones rest on them: the objective evidence
    // takes status, objectives and team, and the jungle context takes that evidence in turn.
    Json context() const {
        const LivingPlayers living = count_living_players(tick_.match);
        const Json team = Json::object(
            {{"allyAlive", living.own}, {"enemyAlive", living.enemy}, {"goldDiff", rounded_i64(trigger_.power_lead)}});
        const Json objectives =
            build_objective_evidence_snapshot({.kind = "objective",
                                               .id = trigger_.key,
                                               .objective_name = trigger_.objective,
                                               .game_time = trigger_.game_time},
                                              monster_kills(tick_.match).counters(tick_.match.own_team));
        const Json status = shown_status(memory_.status);
        // Read once, so that the jungler hypothesis and the runtime evidence below describe the
        // same moment.
        const Json live = bridge::fresh_runtime_evidence(services_.bridge);
        const Json jungler = build_enemy_jungler_hypothesis(live);
        const Json evidence = build_objective_strategic_evidence(trigger_, {status, policy_, objectives, team});
        const Json mainline = mini_coach_plan_context(plan_, profile_);

        // The objective state stands both here and in strategicEvidence. When the one here is
        // present, the final compaction removes the other, and the tracking and the status bubble
        // are thinned out in the same way.
        Json context = Json::object(
            {{"localState", self_resource_frame(tick_.match)},
             {"coachEventContext", memory_.events},
             {"recentEvents", memory_.events["events"]},
             {"teamState", team},
             {"objectiveState", objectives},
             {"recentStatusBubble", status},
             {"objectiveStrategicEvidence", evidence},
             {"jungleStrategicContext", tick_.role == MatchRole::jungle
                                            ? compose_jungle_strategic_context(trigger_, status, evidence, jungler)
                                            : Json()},
             {"questBoundTask", bound_task()},
             {"lanePressureCompact", build_lane_pressure_summary(current_ostrel_frame(services_))},
             {"lanePressureRollingStats", current_ostrel_lane_priority(services_)},
             {"enemyJungleTracking", jungler},
             {"strategicEvidence", strategic_evidence(mainline, objectives)},
             {"aiEvidencePolicy", what_a_strategy_may_say()},
             {"runtimeEvidence", runtime_evidence(live)},
             {"matchContext", client_["matchContext"]},
             {"laneAuthority", client_["laneAuthority"]},
             {"mainline", mainline},
             {"betaCoachFeatures", load_runtime_features(services_.settings)}});
        add_companion_events(context, companion_events(tick_));
        return context;
    }

    // Needs both a support or jungle role and the trigger "objective_strategy". For a top laner,
    // or for another trigger, it is null.
    Json bound_task() const {
        const bool is_about_task =
            one_of(tick_.role, {MatchRole::support, MatchRole::jungle}) && trigger_.trigger == "objective_strategy";
        return is_about_task ? quest_bound_task_context(memory_.quest_state) : Json();
    }

    // Mainline, tactical identity and team power are copies. The final step takes the first away
    // when the plan or profile is sent, and the other two when the live policy is.
    Json strategic_evidence(const Json& mainline, const Json& objectives) const {
        const std::string champion = strategy_focus_champion(tick_.role, tick_.match, client_);
        return Json::object(
            {{"nodeKind", trigger_.node_kind},
             {"rolePolicy", trigger_.role_policy},
             {"timeHorizonSec", trigger_.time_horizon_sec},
             {"currentUser",
              Json::object(
                  {{"role", match_role_label(tick_.role)}, {"champion", champion}, {"level", trigger_.level}})},
             {"mainline", mainline},
             {"tacticalIdentity", first_present_key(policy_, {"tacticalIdentity", "tactical_identity"})},
             {"teamPowerContext", first_present_key(policy_, {"teamPowerContext", "team_power_context"})},
             {"objectiveState", objectives},
             {"objective", trigger_.objective},
             {"strong6Gate", trigger_.strong6_gate},
             {"planDeviation", trigger_.plan_deviation},
             {"videoKnowledgeRoutes", trigger_.video_knowledge_routes}});
    }

    static Json runtime_evidence(const Json& live) {
        // Without a live document the evidence starts out empty, so the result is an object either
        // way.
        Json evidence = live.is_object() ? compact_cached_runtime(live) : Json::object();
        // Set after the compaction, which keeps only the names it knows, and `source` isn't one of
        // them.
        evidence.set("source", "tarnivel_strategic_tips_v1");
        return evidence;
    }

    // The references must outlive this object, and `client_` leads to the tick's client context.
    // The four documents below are its own, so later changes in the bridge don't reach a request
    // that is being built.
    const CoachServices& services_;
    const TickView& tick_;
    const StrategicTrigger& trigger_;
    const StrategicTipMemory& memory_;
    const Json& client_;
    Json policy_, plan_, profile_, notes_;
};

}

Json build_strategic_tip_payload(const CoachServices& services, const TickView& tick, const StrategicTrigger& trigger,
                                 const StrategicTipMemory& memory) {
    return StrategicTipPayload(services, tick, trigger, memory).build();
}

}
