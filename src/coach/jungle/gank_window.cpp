/*
 * Works out which status a jungler sees this tick and returns it as JSON, or null when there is
 * nothing to show. Lane evidence for top, mid and bot is read first and feeds both the offer from
 * the open lane window and the verdict on the next great monster. The selection weighs these with
 * a gank that closed a moment ago, and the winner's copy_id leads to its wording. From that come
 * the grounds, then the note, then the payload. The objective lane memory lasts from tick to tick
 * and belongs to the caller.
 */
#include "coach/jungle/gank_window.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/laning.hpp"
#include "coach/context/mainline_phase.hpp"
#include "coach/jungle/gank_lane_context.hpp"
#include "coach/jungle/gank_states.hpp"
#include "coach/jungle/gank_status_json.hpp"
#include "coach/jungle/lane_plan_reader.hpp"
#include "coach/jungle/objectives/resource_note.hpp"

namespace tarnivel::coach {

namespace {

LaneGanks read_lanes(const GankWindowInputs& inputs) {
    const GankLaneSources sources{inputs.lane_pressure, inputs.visual_evidence, inputs.champions,
                                  team_label(inputs.tick.match.own_team), inputs.camera_lane};
    return {build_gank_lane_context("top", sources), build_gank_lane_context("mid", sources),
            build_gank_lane_context("bot", sources)};
}

std::optional<GankOffer> offer_of(const GankWindowInputs& inputs, const LaneGanks& lanes,
                                  const JunglePlanLaneBias& plan) {
    if (!inputs.window) return {};
    const LaneGankEvidence& lane = lane_evidence_for(lanes, inputs.window->lane);
    auto status = gank_rescue_state_keys(*inputs.window, lane, inputs.champions, plan);
    if (!status) return {};
    // Both are worked out before the offer is built, because its first field moves the status away
    // and they need to read it.
    const std::string_view kind = gank_window_kind(*status, inputs.window), reason = gank_skip_reason(*status, &lane);
    return GankOffer{std::move(*status), kind, reason, inputs.window->camera_on_lane};
}

// The next great monster
struct ObjectiveStatus {
    ObjectiveLaneCoverage lanes;
    JungleResourceDecision decision;

    // Puts the verdict into the same shape as a lane's status so that the selection can weigh the
    // two. The short text doubles as the detail.
    GankCandidate candidate() const {
        const ObjectiveVerdictStyle& style = decision.style;
        return {.tone = style.tone,
                .label = decision.label,
                .short_text = decision.short_text,
                .detail = decision.short_text,
                .state_key = std::string(style.state_key),
                .urgency = style.urgency,
                .copy_id = decision.copy_key,
                .priority = style.priority};
    }
};

std::optional<ObjectiveStatus> judge_objective(ObjectiveLaneMemory& memory, const GankWindowInputs& inputs,
                                               const LaneGanks& lanes) {
    const std::string_view key = inputs.objective_key;
    const std::uint64_t now_ms = inputs.tick.now_ms;
    // Runs before the check for an empty key, so the memory is also told when no monster is near.
    // The evidence's own observation time counts where there is one; otherwise the tick's time
    // stands in.
    update_objective_lanes(memory, key, inputs.camera_lane, lanes,
                           inputs.visual_evidence["observedAtMs"].as_u64().value_or(now_ms));
    if (key.empty()) return {};
    auto coverage = classify_objective_lanes(key, memory, lanes, now_ms);
    auto decision = evaluate_jungle_resources({.match = inputs.tick.match,
                                               .visual_evidence = inputs.visual_evidence,
                                               .champions = inputs.champions,
                                               .key = key,
                                               .game_time = inputs.tick.game_time,
                                               .now_ms = now_ms},
                                              coverage);
    return ObjectiveStatus{std::move(coverage), std::move(decision)};
}

Json note_of(const JungleStatusGrounds& status, const std::optional<ObjectiveStatus>& objective) {
    // Equal state keys mean that the monster's candidate was selected. If something else was, the
    // monster's note wouldn't fit what is shown, and the window note is used; the same happens
    // when the monster's note is null.
    if (objective && objective->decision.style.state_key == status.state_key) {
        Json note = evaluate_objective_resource_status(objective->decision, objective->lanes,
                                                       {.objective_key = status.objective_key,
                                                        .objective_label = status.objective_label,
                                                        .game_time = status.game_time,
                                                        .phase = status.phase,
                                                        .priority_key = status.priority_key,
                                                        .candidate_type = status.candidate_type,
                                                        .verification_outcome = status.verification_outcome,
                                                        .suppressed = status.suppressed,
                                                        .previous_status = status.previous_status,
                                                        .review = status.resource_decision});
        if (!note.is_null()) return note;
    }
    return build_jungle_window_coach_note(status);
}

// Changes whenever the status says something else, and every few seconds.
std::string priority_key(const GankDisplayCandidate& selected, const GankWindowInputs& inputs) {
    // Game time is cut into slots of this many seconds, and the slot number ends the key: 125 s
    // gives floor(31.25) = 31, and at 128 s the key changes to 32.
    constexpr double renewed_after_sec = 4;
    const auto or_none = [](std::string_view text) { return text.empty() ? "none" : text; };
    const std::string& state = selected.status.state_key;
    return fmt::format("status:jungle:{}:{}:{}:{}:{}:{}", gank_action_of_state_key(state), state,
                       or_none(detect_lane_in_text(state)), or_none(selected.reason), inputs.objective_key,
                       rounded_i64(std::floor(inputs.tick.game_time / renewed_after_sec)));
}

bool only_vetoes_left(const GankCandidate& status, const GankWindowInputs& inputs, const LaneGanks& lanes,
                      const JunglePlanLaneBias& plan) {
    // copy_id holds the key of the wording with its braces unfilled, so the comparison is with the
    // literal {lane} and holds whichever lane it is.
    return status.copy_id == "gank_window_pending.{lane}" && inputs.window &&
           pending_window_camera_go(*inputs.window, lane_evidence_for(lanes, inputs.window->lane), plan);
}

}

Json evaluate_gank_window(ObjectiveLaneMemory& memory, const GankWindowInputs& inputs) {
    // A dead jungler gets no status, and the lane memory is emptied so that what was seen before
    // the death doesn't count afterwards. Without a player record the tick goes on as for a living
    // one.
    if (const LivePlayer* me = inputs.tick.match.me(); me && me->dead == true) {
        memory = {};
        return {};
    }
    const JunglePlanLaneBias plan = build_jungle_plan_lane_bias(inputs.coach_plan, inputs.quest_plan);
    const LaneGanks lanes = read_lanes(inputs);
    const auto objective = judge_objective(memory, inputs, lanes);
    // A closed gank is looked for only while no window is open.
    const auto closure =
        inputs.window ? std::nullopt : recent_gank_closure(inputs.last_gank, lanes, inputs.tick.now_ms);
    auto selection = select_gank_display_candidate(offer_of(inputs, lanes, plan), closure,
                                                   objective ? std::optional(objective->candidate()) : std::nullopt);
    if (!selection) return {};

    const GankDisplayCandidate& selected = selection->selected;
    // Refers into selection, so that must stay alive and its selected member unmoved until the
    // payload is built. Moving suppressed out further down leaves this member alone.
    const std::string& state_key = selected.status.state_key;
    const auto copy = lookup_status_copy(
        selected.status.copy_id,
        {.role = "JUNGLE", .lane = detect_lane_in_text(state_key), .objective = inputs.objective_key});
    // Without wording nothing is shown, but the update of the memory made above stays in effect.
    if (!copy) return {};

    const std::string options = join(copy->options, " · ");
    const LaneWindowRecord* window = inputs.window;
    // The rescue record ends up in the evidence twice: by itself, and inside the window record
    // that is built from the same alert.
    JungleStatusGrounds grounds{
        .state_key = state_key,
        .label = copy->label,
        .short_text = options,
        .game_time = inputs.tick.game_time,
        .phase = match_stage_at(inputs.tick.game_time),
        .priority_key = priority_key(selected, inputs),
        .objective_key = inputs.objective_key,
        .objective_label = inputs.objective_label,
        .candidate_type = selected.candidate_type,
        .verification_outcome = selected.reason,
        .gank_window = window ? jungle_gank_window_json(*window) : Json(),
        .rescue_window = window && window->ally_alert
                             ? low_hp_rescue_window_json(*window->ally_alert, window->strong_proximity_source)
                             : Json(),
        .resource_decision = objective ? jungle_resource_review(objective->decision) : Json(),
        .suppressed = std::move(selection->suppressed),
        .previous_status = inputs.last_gank ? build_status_light_payload(*inputs.last_gank) : Json()};
    // Has to come before the call below, which moves away the grounds that the note is read from.
    Json note = note_of(grounds, objective);
    return build_jungle_status_payload(
        std::move(grounds), {.selected = selected,
                             .copy = *copy,
                             .lanes = lanes,
                             .plan = plan,
                             .own_health = inputs.own_health,
                             .pending_only_vetoes_left = only_vetoes_left(selected.status, inputs, lanes, plan),
                             .objective_lanes = objective ? objective_lane_coverage_json(objective->lanes) : Json(),
                             .coach_note = std::move(note)});
}

}
