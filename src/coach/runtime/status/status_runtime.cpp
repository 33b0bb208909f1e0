/*
 * Runs the judgement of one tick from its inputs to its outcome. The conditions and inputs are
 * gathered first, then StatusJudgement works under the lock of the live state, and carry_out acts
 * once that lock is free. Inside, the remembered state is checked against the epoch, the role's
 * evaluator gives a status, refinements and the filter may lower or drop it, and the authority
 * decides what is delivered. The steps share the freshness of the picture and the observation
 * behind the status, so their order matters.
 */
#include "coach/runtime/status/status_runtime.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/runtime/status/jungle_call_tick.hpp"
#include "coach/runtime/status/match_notices_stage.hpp"
#include "coach/runtime/status/role_status_dispatch.hpp"
#include "coach/runtime/status/status_delivery.hpp"
#include "coach/runtime/status/status_filters.hpp"
#include "coach/runtime/status/status_refinement.hpp"
#include "services/evidence/runtime_authority.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

// Used when the picture doesn't say how long it stays fresh, and for statuses that rest on no
// picture.
constexpr std::uint64_t usual_fresh_ms = 1200;

bool starts_as_gank(std::string_view text) {
    return text.starts_with("gank_window") || text.starts_with("countergank");
}

// A gank window that has stood for so long needs no second look.
bool is_long_gank_window_status(const Json& status) {
    const Json& bubble = status["statusBubble"];
    // A missing duration counts as 0, so only a window that states at least 5000 ms qualifies.
    return starts_as_gank(bubble["stateKey"].as_text().value_or("")) &&
           bubble["evidence"]["jungleGankWindow"]["durationMs"].as_u64().value_or(0) >= 5000;
}

std::string_view candidate_action(const Json& status) {
    return role_decision_of(status["statusBubble"]["evidence"])["candidateAction"].as_text().value_or("");
}

// The observation that a chance in the lane rests on: {key, observedAtMs, freshForMs}; else null.
const Json& publication_observation(const Json& status) {
    // Static because a reference to it is returned and must outlive the call.
    static const Json none;
    const std::string_view action = candidate_action(status);
    const Json& observation =
        role_decision_of(status["statusBubble"]["evidence"])["laneOpportunity"]["publicationObservation"];
    // The numbers are tested for being there, not for their value, so a time of 0 is accepted.
    // take_observation reads the three fields without a fallback and relies on this test.
    const bool is_whole =
        observation["key"].is_text() && observation["observedAtMs"].as_u64() && observation["freshForMs"].as_u64();
    return is_whole && (is_push_opportunity_key(action) || action == "enemy_lane_return") ? observation : none;
}

// One tick's judgement. The steps run in this order; each may be the last.
class StatusJudgement {
public:
    // Made for a single tick and a single run, which moves the outcome out. It keeps references
    // only, so the state must stay locked and the tick and conditions alive until run returns.
    StatusJudgement(CoachLiveState& state, const TickView& tick, const StatusConditions& conditions)
        : state_(state), tick_(tick), conditions_(conditions) {}

    StatusOutcome run(std::optional<StatusInputs> inputs) {
        // Comes before the branches, so notices about the match are judged in smooth mode and
        // without inputs too.
        tell_match_notices(state_, tick_, conditions_, outcome_);
        if (conditions_.smooth_mode) {
            // In smooth mode nothing is judged, even if inputs were handed in. What was
            // remembered, requested or shown is withdrawn, and the jungle call gets an empty
            // status and no evidence.
            forget_jungle();
            state_.abort_pending_request_tasks();
            clear_display("smooth_mode");
            call_jungle({}, {});
        } else if (inputs) {
            judge(*inputs);
        }
        return std::move(outcome_);
    }

private:
    void judge(StatusInputs& inputs) {
        // On the first tick there is no earlier value, so the current one stands in and nothing is
        // cleared. Afterwards a clear follows only when the setting has really changed, which is
        // why the new value is stored after the comparison.
        if (state_.status.lights_visible.value_or(conditions_.status_lights) != conditions_.status_lights)
            clear_display("status_visibility_changed");
        state_.status.lights_visible = conditions_.status_lights;

        // When the player isn't found in the match, he isn't treated as dead.
        const bool is_dead = tick_.match.me() && tick_.match.me()->dead == true;
        if (is_dead) {
            mark_player_dead(state_.lanes.opportunity);
            state_.jungle.caches.objective_lanes = {};  // what he saw before he died has changed since
        }
        const bool has_role = tick_.role != MatchRole::unknown;
        // A jungler is judged even with lights and bubbles switched off; the other roles need one
        // of the two.
        const bool is_wanted = conditions_.status_lights || conditions_.live_bubbles || is_jungler();
        if (!conditions_.requests_are_ready || is_dead || !has_role || !is_wanted) {
            forget_jungle();
            // When the lights are in the rules, the display is left alone, though the jungle's
            // memory is still dropped.
            if (!conditions_.lights_in_rules) clear_display("native_status_unavailable");
            return call_jungle({}, inputs.visual_evidence);
        }

        // The portraits go in first, because the enemy jungler's tracking and the role's evaluator
        // read these lanes further down.
        build_visual_map_state(inputs.lane_assignments, inputs.visual_evidence);
        // Must be set before begin_epoch, which drops the jungle's memory when the picture is
        // stale.
        is_fresh_ = evidence::evidence_hp_ratio_fresh(inputs.visual_evidence, tick_.now_ms);
        begin_epoch(inputs);
        // Comes after begin_epoch, which may have emptied the occlusion and presence states that
        // the next steps continue.
        const Json occlusion = evaluate_status_occlusion(state_.occlusion, tick_.match, inputs.visual_evidence,
                                                         tick_.game_key, tick_.now_ms);
        const Json presence = track_presence(inputs);
        const Json tracking =
            update_enemy_jungle_tracking(state_.jungle.tracking, {.game_time = tick_.game_time,
                                                                  .now_ms = tick_.now_ms,
                                                                  .own_team = team_label(tick_.match.own_team),
                                                                  .champions = inputs.lane_assignments,
                                                                  .live_context = conditions_.bridge_context});
        auto decision = std::make_shared<const Json>(decide(role_status(inputs, presence, tracking)));
        // The evidence and the occlusion are handed over by reference and live only until this
        // call returns; the decision is shared and can be kept for longer.
        deliver_status(state_, tick_, conditions_, {std::move(decision), inputs.visual_evidence, occlusion}, outcome_);
    }

    // Another match, role, champion, client or picture: nothing that was remembered holds any more.
    void begin_epoch(const StatusInputs& inputs) {
        const Json& visual = inputs.visual_evidence;
        // A change in any of the six parts starts a new epoch, for instance when the same champion
        // in the same game is seen by a restarted source. The key is also given to the authority.
        std::string key = fmt::format("{}:{}:{}:{}:{}:{}", tick_.game_key, conditions_.transport_generation, tick_.role,
                                      tick_.match.own_champion(), visual["sourceInstanceId"].to_text(),
                                      visual["sourceGeneration"].to_text());
        if (key != state_.status.epoch_key) {
            state_.status.epoch_key = std::move(key);
            state_.lanes.top = {};
            state_.lanes.bot_levels = {};
            state_.occlusion = {};
            state_.presence = {};
            state_.jungle.participation = {};
            state_.jungle.caches = {};
            // The authority is told as well, or it would weigh the new epoch's first status
            // against one from the old.
            note_native_clear(state_.status_authority, tick_.now_ms);
            state_.abort_pending_request_tasks();
        }
        // A stale picture within the same epoch costs only the jungle's live state, caches and
        // pending requests. The lanes, occlusion and presence are kept.
        if (is_fresh_) return;
        state_.jungle.live.reset();
        state_.jungle.caches = {};
        state_.abort_pending_request_tasks();
    }

    Json track_presence(StatusInputs& inputs) {
        Json presence = evaluate_status_presence(state_.presence, tick_.match, inputs.visual_evidence, tick_.game_key,
                                                 tick_.now_ms);
        // Evaluators find the presence inside the visual evidence, so it has to be written before
        // the role is judged. Evidence that isn't an object can't take it.
        if (inputs.visual_evidence.is_object()) inputs.visual_evidence.set("statusPresence", presence);
        return presence;
    }

    Json role_status(const StatusInputs& inputs, const Json& presence, const Json& tracking) {
        // The view below only borrows the key and the label, so this must live as long as the view
        // does.
        const auto objective = upcoming_objective_notice(tick_.game_time, monster_kills(tick_.match));
        RoleView view{.tick = tick_,
                      .visual_evidence = inputs.visual_evidence,
                      .enemy_jungle_tracking = tracking,
                      .objective_key = objective ? std::string_view(objective->key) : std::string_view(),
                      .quest_plan = state_.quests.current_quest_plan,
                      .lane_state = inputs.lane_assignments,
                      .live_context = conditions_.bridge_context,
                      .last_gank_light = state_.status.last_gank_light ? &*state_.status.last_gank_light : nullptr,
                      .coach_plan = conditions_.coach_plan,
                      .objective_label = objective ? std::string_view(objective->label) : std::string_view()};
        // Built from the view and then put into it, hence the two steps. A stale picture gives no
        // evidence, and evaluators see a null pointer.
        const auto evidence = is_fresh_ ? build_top_status_evidence(view) : std::nullopt;
        view.evidence = evidence ? &*evidence : nullptr;
        has_role_evidence_ = evidence.has_value();
        // A gap in the evidence ends the tracking of allies, so later changes aren't measured
        // against an old picture.
        if (!evidence) state_.jungle.participation = {};
        const Json participation =
            evidence ? track_ally_participation(state_.jungle.participation, *evidence, tick_.now_ms) : Json();

        Json status = evaluate_role(view);
        if (std::as_const(status)["statusBubble"]["evidence"].is_object()) {
            Json summary = presence;
            // The positions stay in the visual evidence; the status carries only the summary.
            summary.erase("positions");
            status.member("statusBubble").member("evidence").set("presenceTracking", std::move(summary));
        }
        if (is_jungler()) {
            // The self check comes second so that it sees the status which the gank refinement has
            // settled on.
            status = refine_jungle_gank_status(std::move(status), view.evidence, inputs.visual_evidence, tick_.now_ms);
            verify_jungle_self_state(status, own_readiness(tick_.match));
        }
        if (evidence && !participation.is_null()) recheck_dependent_ally(status, *evidence, participation);
        // Leaves before take_observation, so the authority gets a null status with an empty
        // observation key, times of 0 and no skipping of the stabilization.
        if (status.is_null() || !passive_supply_allows(status, tick_.match, tick_.role)) return {};
        // A runtimeAuthority object that the evaluator has attached itself is kept.
        if (!std::as_const(status)["runtimeAuthority"].is_object()) add_authority(status, inputs);
        take_observation(status, inputs.visual_evidence);
        return status;
    }

    Json evaluate_role(const RoleView& view) {
        if (!is_jungler()) return dispatch_role_status(state_.lanes, view, lane_key(tick_.match.own_champion()));
        // Without a fresh picture the jungler gets only supply advice, and the remembered light
        // isn't touched.
        if (!is_fresh_) return build_supply_check_status(tick_);
        auto [status, live] = evaluate_lane_pressure_status(state_.jungle.caches, view);
        state_.jungle.live = std::move(live);
        // Remembers the evaluator's own answer, before the refinements and the filter have changed
        // or dropped it.
        remember_jungle_light(status);
        // A structured binding isn't moved from implicitly on return, so without std::move the
        // status would be copied.
        return std::move(status);
    }

    // The next status is judged by this one, even if it isn't shown.
    void remember_jungle_light(const Json& status) {
        auto light = build_status_light_entry(status_bubble_of(status), tick_.now_ms, tick_.game_time);
        // With no light, pending requests are aborted, but the last light and the last gank light
        // stay as they were.
        if (!light) return state_.abort_pending_request_tasks();
        if (light->action == "gank_skip") forget_camera(state_.jungle.caches.windows, light->lane);
        // A light that is no gank clears the remembered gank. The copy has to be made before the
        // next statement moves the light away.
        state_.status.last_gank_light = is_gank_action(light->action) ? light : std::nullopt;
        state_.shown.last_light = std::move(light);
    }

    void add_authority(Json& status, const StatusInputs& inputs) const {
        const Json& visual = inputs.visual_evidence;
        // The summary reads the status, so it is built in full before it is attached to that same
        // status.
        const Json frame = evidence::build_runtime_authority_summary(
            {.role = match_role_label(tick_.role),
             .champion = tick_.match.own_champion(),
             .team = team_label(tick_.match.own_team),
             .game_time = tick_.game_time,
             .camera_lane = evidence::minimap_camera_view_evidence(visual).value_or(""),
             .client_context = tick_.client_context,
             .visual_evidence = visual,
             .lane_pressure = first_present_key(visual, {"lanePressure", "lane_minion_counts"}),
             .status = status});
        evidence::attach_runtime_authority_frame(status, frame);
    }

    // Which observation the status rests on, so that the authority can tell a new one from the same again.
    void take_observation(const Json& status, const Json& visual) {
        // The first source that has something is used: the record of the bottom lane's levels,
        // then the lane opportunity's own observation, then the picture, then the clock. The
        // second is asked only without role evidence or for enemy_lane_return; a push opportunity
        // that has role evidence rests on the picture instead.
        const Json* publication = &bot_levels_record(status);
        if (publication->is_null() && (!has_role_evidence_ || candidate_action(status) == "enemy_lane_return"))
            publication = &publication_observation(status);
        // Two ticks on one picture share a key such as "f7:12", so the second isn't taken for a
        // new observation. The "official:" key contains the current time and therefore changes as
        // the time does.
        if (!publication->is_null())
            observation_ = {std::string(*(*publication)["key"].as_text()), *(*publication)["observedAtMs"].as_u64(),
                            *(*publication)["freshForMs"].as_u64()};
        else if (is_fresh_)
            observation_ = {visual["sourceFrameId"].to_text() + ":" + visual["observationSeq"].to_text(),
                            visual["observedAtMs"].as_u64().value_or(0),
                            visual["freshForMs"].as_u64().value_or(usual_fresh_ms)};
        else
            observation_ = {"official:" + std::to_string(tick_.now_ms), tick_.now_ms, usual_fresh_ms};
        // A jungler skips the stabilization only with a gank window that has stood long enough.
        // The top lane skips it unless the status rests on a record of its own, and the remaining
        // roles go through it.
        skips_stabilization_ =
            is_jungler() ? is_long_gank_window_status(status) : tick_.role == MatchRole::top && publication->is_null();
    }

    Json decide(Json status) {
        return decide_status_authority(state_.status_authority, std::move(status),
                                       {.role = match_role_label(tick_.role),
                                        .epoch = state_.status.epoch_key,
                                        .observation_key = observation_.key,
                                        .observed_at_ms = observation_.observed_at_ms,
                                        .fresh_for_ms = observation_.fresh_for_ms,
                                        .now_ms = tick_.now_ms,
                                        .game_time = tick_.game_time,
                                        .skip_stabilization = skips_stabilization_});
    }

    // What several steps need

    bool is_jungler() const { return tick_.role == MatchRole::jungle; }
    std::string lane_key(std::string_view champion) const {
        return fmt::format("{}:{}:{}", tick_.game_key, tick_.role, champion);
    }
    void forget_jungle() {
        // The caches and the enemy jungler's tracking are left; begin_epoch sees to the caches.
        state_.jungle.live.reset();
        state_.jungle.participation = {};
    }
    void clear_display(std::string_view reason) {
        // Clears are collected rather than sent, as the live state is still locked. One tick can
        // add more than one, for example when the lights were switched off and the player is dead.
        outcome_.clears.push_back(update_status_display(state_, tick_, reason));
    }
    void call_jungle(const Json& status, const Json& visual_evidence) {
        run_jungle_call_tick(state_, tick_, status, visual_evidence, conditions_.reminder_lights, outcome_);
    }

    struct Observation {
        std::string key;
        std::uint64_t observed_at_ms = 0, fresh_for_ms = 0;
    };

    CoachLiveState& state_;
    const TickView& tick_;
    const StatusConditions& conditions_;
    // The defaults count: when the status is dropped early, they reach the authority unchanged.
    bool is_fresh_ = false, has_role_evidence_ = false, skips_stabilization_ = false;
    Observation observation_;
    StatusOutcome outcome_;
};

}

StatusOutcome judge_status(CoachLiveState& state, const TickView& tick, const StatusConditions& conditions,
                           std::optional<StatusInputs> inputs) {
    return StatusJudgement(state, tick, conditions).run(std::move(inputs));
}

void run_status_pipeline(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                         std::optional<StatusInputs> inputs, bool requests_are_ready) {
    // The tick's role is that of the lane which the player has corrected, if he has.
    const StatusConditions conditions = read_status_conditions(services, live, tick.role, requests_are_ready);
    // Inputs from the caller are used as they are. This step takes the lock itself, so it has to
    // be finished before the lock below.
    if (!inputs && !conditions.smooth_mode) inputs = prepare_status_inputs(services, live, tick);
    // The temporary lock lasts until the end of this statement, so it covers the whole judgement
    // and is free again before carry_out is given the live state.
    StatusOutcome outcome = judge_status(*live.lock(), tick, conditions, std::move(inputs));
    carry_out(services, live, tick, std::move(outcome));
}

}
