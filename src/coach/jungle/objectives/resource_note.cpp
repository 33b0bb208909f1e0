/*
 * Packs a finished jungle resource decision into a coach note, with the evidence behind it and an
 * event record for the log. It decides nothing new: verdict, wording and reasons come from the
 * decision, lane states from the coverage, and the surrounding status from the context. build
 * makes the id and message, then evidence and event add their own views of the same facts, sharing
 * add_selection so that both tell the same selection. The decision, the coverage and the context
 * must describe the same monster at the same moment, since nothing here compares them.
 */
#include "coach/jungle/objectives/resource_note.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

// The first risk wins over the first missing code, and that over the first supporting one, so the
// order in which the reasons were appended decides which one is shown. The result is a view into
// those strings and must not outlive them.
std::string_view primary_reason(const ObjectiveReasons& reasons) {
    for (const auto* codes : {&reasons.risks, &reasons.missing, &reasons.stable})
        if (!codes->empty()) return codes->front();
    return "objective_resource_status";
}

// Null when the spawn time is unknown, and 0 once it has passed. A spawn at 1200 with the clock at
// 1187.5 leaves 12.5.
Json seconds_left(const ObjectiveNoteContext& context) {
    const auto spawn = objective_key_spawn_time(context.objective_key);
    return spawn ? Json(to_tenths(std::max(*spawn - context.game_time, 0.0))) : Json();
}

// Holds references to its three inputs, so it must not outlive the call that supplies them.
class Note {
public:
    Note(const JungleResourceDecision& decision, const ObjectiveLaneCoverage& lanes,
         const ObjectiveNoteContext& context)
        : decision_(decision), lanes_(lanes), context_(context) {}

    Json build() const {
        // The id counts game time in steps of this length: 100 and 104 seconds both fall in step
        // 6, 105 begins step 7.
        constexpr double renewed_after_sec = 15;
        const ObjectiveVerdictStyle& style = decision_.style;
        // Within one step, the same monster and decision give the same id, and a changed decision
        // gives a new one at once. A time that isn't finite uses step 0, because it has no
        // meaningful integer value.
        const std::string id = fmt::format(
            "jungle_resource:{}:{}:{}", context_.objective_key, style.decision,
            std::isfinite(context_.game_time) ? rounded_i64(std::floor(context_.game_time / renewed_after_sec)) : 0);
        // Sent under both message and text, so a reader of either key sees the same words. Several
        // other fields are likewise doubled in camel and snake case, and the pairs must stay
        // equal.
        const std::string message = decision_.label + " / " + decision_.short_text;
        return Json::object({{"schema_version", "coach_note_v1"},
                             {"note_id", id},
                             {"message", message},
                             {"text", message},
                             {"trigger", "jungle_objective_status"},
                             {"trigger_id", "jungle_objective_status"},
                             {"source", "runtime_status_rule"},
                             {"displayed", true},
                             {"gameTime", context_.game_time},
                             {"game_time", context_.game_time},
                             {"mainlinePhase", context_.phase},
                             {"mainline_phase", context_.phase},
                             {"priorityKey", context_.priority_key},
                             {"priority_key", context_.priority_key},
                             {"confidence_mode", style.confidence_mode},
                             {"condition_evidence", evidence()},
                             {"jungle_decision_event_log", event(id)}});
    }

private:
    // The lane groups are copied in full, not just the deciding one, so that the verdict can be
    // retraced from the record. resource_decision holds the review passed in by the caller, which
    // has to be built from this same decision or the record would contradict itself.
    Json evidence() const {
        Json record = Json::object({{"kind", "objective_resource_decision"},
                                    {"decision", decision_.style.decision},
                                    {"objective_key", context_.objective_key},
                                    {"objective_label", context_.objective_label},
                                    {"objective_side", side_.band},
                                    {"status_tone", decision_.style.tone},
                                    {"relevant_lanes", lanes_.relevant},
                                    {"supported_lanes", lanes_.supported},
                                    {"neutral_lanes", lanes_.neutral},
                                    {"blocked_lanes", lanes_.blocked},
                                    {"unknown_lanes", lanes_.unknown},
                                    {"verified_lanes", lanes_.verified},
                                    {"remaining_lanes", lanes_.remaining},
                                    {"verified_lane_states", lanes_.verified_states},
                                    {"ally_alive_count", grounds_.allies_alive},
                                    {"enemy_alive_count", grounds_.enemies_alive},
                                    {"team_power", grounds_.team_power},
                                    {"jungle_power", grounds_.jungle_power},
                                    {"resource_decision", context_.review},
                                    {"resource_decision_package", decision_.package},
                                    {"fallback_options", alternatives_},
                                    {"user_action", decision_.short_text}});
        // Set after the literal so that the fields shared with the event are written in one place.
        add_selection(record);
        return record;
    }

    void add_selection(Json& record) const {
        const std::string_view outcome = context_.verification_outcome;
        record.set("selected_candidate_type", context_.candidate_type);
        record.set("suppressed_candidates", context_.suppressed);
        // An empty outcome becomes null, which lets a reader tell no verification from an outcome
        // with a name.
        record.set("verification_outcome", outcome.empty() ? Json() : Json(outcome));
        record.set("previous_status", context_.previous_status);
    }

    // event_id repeats the note's id, which ties the logged event to the note that was shown. The
    // reasons go in as three separate lists, so the order within each list survives for later
    // reading.
    Json event(std::string_view id) const {
        const ObjectiveReasons& reasons = grounds_.reasons;
        Json record = Json::object(
            {{"schema_version", "jungle_decision_event_v1"},
             {"event_id", id},
             {"event_type", "objective_window"},
             {"phase", context_.phase},
             {"game_time", context_.game_time},
             {"trigger", "jungle_status"},
             {"decision_id", decision_.style.decision},
             {"decision_source", "local_runtime_status"},
             {"display_state", decision_.style.state_key},
             {"display_label", decision_.label},
             {"display_short", decision_.short_text},
             {"decision", decision_.style.decision},
             {"objective_window", window()},
             {"enemy_jungle_tracking", grounds_.enemy_jungle},
             {"team_power_context", grounds_.team_power},
             {"jungle_power_context", grounds_.jungle_power},
             {"evidence_state", Json::object({{"stable_evidence", reasons.stable},
                                              {"soft_evidence", Json::array()},
                                              {"missing_evidence", reasons.missing},
                                              {"risk_reasons", reasons.risks},
                                              {"evidence_requirement",
                                               "objective_resource_decision_requires_lane_state_enemy_state_team_"
                                               "numbers_and_enemy_jungle_relation"},
                                              {"confidence_mode", decision_.style.confidence_mode}})},
             {"postgame_review", Json::object({{"review_questions", decision_.review_questions}})}});
        add_selection(record);
        return record;
    }

    // Summarizes the chance at the monster for the event. Both lane_window_available and
    // entrance_control follow from a single supported lane, even while another one is blocked.
    Json window() const {
        // These are the tones of the risk and skip verdicts, where giving up the monster calls for
        // something in return. For commit and verify trade_options is an empty array, while
        // fallback_options still lists the alternatives. A renamed tone in style_of would silently
        // empty the trades.
        const bool can_trade = one_of(decision_.style.tone, {"danger", "stable"});
        return Json::object({{"objective", objective_name(context_.objective_key)},
                             {"objective_key", context_.objective_key},
                             {"label", context_.objective_label},
                             {"timer_s", seconds_left(context_)},
                             {"setup_bucket", decision_.style.confidence_mode},
                             {"decision", decision_.style.decision},
                             {"kind", decision_.style.state_key},
                             {"reason", primary_reason(grounds_.reasons)},
                             {"objective_side", side_.band},
                             {"lane_window_available", !lanes_.supported.empty()},
                             {"entrance_control", !lanes_.supported.empty()},
                             {"enemy_jungle_known", grounds_.enemy_jungle["known"].as_bool() == true},
                             {"trade_options", can_trade ? alternatives_ : Json::array()},
                             {"fallback_options", alternatives_},
                             {"user_action", decision_.short_text},
                             {"resource_decision_package", decision_.package}});
    }

    // The members below read these references in their initializers, so the three must stay
    // declared first.
    const JungleResourceDecision& decision_;
    const ObjectiveLaneCoverage& lanes_;
    const ObjectiveNoteContext& context_;
    const ObjectiveResourceDecision& grounds_ = decision_.grounds;
    const ObjectiveSide& side_ = objective_side(context_.objective_key);
    // Converted to Json once, because it goes into both records and because the choice in window
    // needs the same type as the empty array beside it.
    Json alternatives_ = decision_.fallback_options;
};

}

// The Note lives just for this expression, and the returned record is a value of its own.
Json evaluate_objective_resource_status(const JungleResourceDecision& decision, const ObjectiveLaneCoverage& lanes,
                                        const ObjectiveNoteContext& context) {
    return Note(decision, lanes, context).build();
}

}
