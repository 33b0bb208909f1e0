/*
 * Compares the power that the plan expects, weak or strong, with the runtime state, ahead or
 * behind, and builds a record when the two contradict or the economy has swung. The expectation
 * comes from a structured power context first, and from counting words in the plan's texts only if
 * that yields nothing. Expectation, state and swing then select one Direction, whose fixed texts
 * fill the record. Nothing is remembered between calls, and a step without a result ends in null.
 */
#include "coach/advice/expected_power.hpp"
#include <algorithm>
#include <cmath>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/advice/plan_deviation.hpp"
#include "coach/advice/plan_knowledge.hpp"
#include "coach/advice/runtime_power.hpp"
#include "coach/facts/power_windows.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view weak = "weak", strong = "strong";

// One possible outcome and the texts it puts into the record. Whoever is now ahead shares the
// policy of converting, whoever is now behind that of stabilizing, whether a contradiction or a
// swing led there.
struct Direction {
    std::string_view name, evidence, transition_point, replan_policy;
};
constexpr std::string_view convert_advantage =
    "rewrite_next_60_180_seconds_to_convert_new_economy_or_lane_power_advantage_without_seconds_level_commit";
constexpr std::string_view stabilize =
    "rewrite_next_60_180_seconds_to_stabilize_after_losing_expected_economy_or_lane_power_advantage";
constexpr Direction weak_now_ahead{"weak_plan_now_ahead", "opening_or_power_context_expected_weak",
                                   "expected_disadvantage_or_scaling_but_current_economy_or_lane_power_is_ahead",
                                   convert_advantage};
constexpr Direction strong_now_behind{"strong_plan_now_behind", "opening_or_power_context_expected_strong",
                                      "expected_advantage_or_proactive_but_current_economy_or_lane_power_is_behind",
                                      stabilize};
constexpr Direction swing_to_ahead{"economy_swing_to_ahead", "large_economy_swing_creates_new_advantage",
                                   "large_recent_economy_swing_from_deficit_to_lead", convert_advantage};
constexpr Direction swing_to_behind{"economy_swing_to_behind", "large_economy_swing_overrides_previous_lead",
                                    "large_recent_economy_swing_from_lead_to_deficit", stabilize};

// A context without windows tells of one moment alone, itself or in its `currentWindow`.
Json single_power_window(const Json& context, double game_time) {
    if (!first_member(context, {"currentWindow", "state", "delta", "allowsContest"})) return {};
    const Json* current = context.find("currentWindow");
    const Json& window = current ? *current : context;
    const bool is_usable = is_usable_power_window(window);
    // With a time bound or a slot, the window must be usable and contain the game time. Without
    // them a usable window passes, and an unusable one only as a bare numeric delta in a context
    // that has neither a currentWindow nor a state.
    if (first_member(window, {"startSec", "start_sec", "endSec", "end_sec", "slot"})) {
        if (!is_usable || !window_contains_time(window, game_time)) return {};
    } else if (!is_usable && (first_member(context, {"currentWindow", "state"}) || !window["delta"].as_f64())) {
        return {};
    }
    // The readings of currentWindow are set at the top level, because that is where
    // expected_by_window looks for the state and the contest flags.
    Json record = context;
    for (const char* key :
         {"state", "powerState", "power_state", "delta", "scoreDelta", "score_delta", "allowsContest", "strongNow"})
        if (const Json* value = current ? current->find(key) : nullptr) record.set(key, *value);
    return record;
}

// What a window of power says: `weak`, `strong` or nothing
std::string_view expected_by_window(const Json& window) {
    constexpr double clear_difference = 0.75;
    const std::string state = ascii_lower(json_first_string(window, {"state", "powerState", "power_state"}));
    auto says = [&](Words words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return state.contains(word); });
    };
    // The weak words must be tested first: "enemy_strong" contains "strong" and "disadvantage"
    // contains "advantage", so the other order would read both as strong.
    if (says({"enemy_strong", "ally_weak", "weak", "disadvantage", "behind"})) return weak;
    if (says({"strong", "advantage", "ahead"})) return strong;

    // Reached only when the state names neither side. A missing number counts as 0 and so leaves
    // the decision to the contest flag, as does 0.5; 0.75 is already strong and -0.75 already
    // weak.
    const double delta = json_first_number({window["delta"], window["currentWindow"]["delta"], window["scoreDelta"],
                                            window["score_delta"]})
                             .value_or(0);
    if (delta >= clear_difference) return strong;
    if (delta <= -clear_difference) return weak;
    // The flag can only speak for strong. When it is false or absent the window says nothing,
    // rather than weak.
    const Json* contest = first_member(window, {"allowsContest", "strongNow"});
    return contest && contest->as_bool() == true ? strong : std::string_view();
}

// Everything that the value says, in one text. A member that is false says nothing.
void append_wording(std::string& text, const Json& value) {
    // Walks arrays and objects to their full depth. Keys count as words too: allowsContest with
    // true adds its key, which matches "allowscontest" once lowered, while with false it adds
    // nothing. The line breaks keep neighbouring words from joining into a term that nobody wrote.
    for (const Json& item : value.items()) append_wording(text, item);
    for (const Json::Member& member : value.members()) {
        if (member.value.as_bool() == false) continue;
        text.append(member.key).append("\n");
        append_wording(text, member.value);
    }
    if (const auto words = value.as_text()) text.append(*words).append("\n");
}

// A term counts once however often it occurs, but overlapping terms count separately: "前期弱势" holds
// both "前期弱" and "弱势" and gives 2.
std::ptrdiff_t count_terms(std::string_view text, Words terms) {
    return std::ranges::count_if(terms, [&](std::string_view term) { return text.contains(term); });
}

std::string_view expected_by_wording(const Json& value) {
    std::string text;
    append_wording(text, value);
    text = ascii_lower(text);
    // Must be counted before the text is moved from below. "敌方强势" gives one weak point here; if it
    // weren't cut out afterwards, the "强势" inside it would give a strong point as well and level
    // the score.
    const auto weak_terms = count_terms(
        text, {"early weak", "weak early", "scaling", "scale", "avoid fight", "avoid contest", "playing_from_behind",
               "enemy_strong", "前期劣势", "前期弱", "弱势", "避战", "稳线", "发育", "不要硬接", "敌方强势"});
    // What the enemy is strong at doesn't speak for the player.
    const auto strong_terms =
        count_terms(replace_all(std::move(text), "敌方强势", "\n"),
                    {"early strong", "strong early", "lane priority", "snowball", "tempo_ganking", "ally_strong",
                     "allowscontest", "前期优势", "前期强", "强势", "主动权", "压制", "争抢", "强开", "优势路"});
    // A tie, zero against zero included, is no verdict, so that expected_by_words goes on to its
    // next candidate.
    if (weak_terms == strong_terms) return {};
    return weak_terms > strong_terms ? weak : strong;
}

// The key is the member name under which the evidence is stored, so that a reader can tell a power
// context from mere text. The depth is handed on to the compaction.
Json expectation(std::string_view state, std::string_view source, std::string_view key, const Json& evidence,
                 int depth) {
    return Json::object({{"state", state}, {"source", source}, {key, compact_knowledge_value(evidence, depth)}});
}

// Only the first context that is found counts, whatever it is worth.
Json expected_by_power_context(const PlanExpectation& plan) {
    const std::pair<const char*, const Json&> sources[] = {
        {"livePolicyContext.teamPowerContext", plan.live_policy_context},
        {"coachPlan.teamPowerContext", plan.coach_plan},
        {"coachSessionProfile.teamPowerContext", plan.coach_session_profile}};
    for (const auto& [source, document] : sources) {
        const Json* context = find_team_power_context(document);
        if (!context) continue;
        // Returning here instead of continuing means that an unfit context hides the later ones.
        // The caller then falls back on the plan's wording.
        if (!is_game_time_strength_context(*context)) return {};
        const Json window = context->contains("windows") ? current_team_power_window(*context, plan.game_time)
                                                         : single_power_window(*context, plan.game_time);
        // Only an explicit false rules the window out; one that doesn't mention its availability
        // is still judged.
        if (window.is_null() || window["available"].as_bool() == false) return {};
        const std::string_view state = expected_by_window(window);
        return state.empty() ? Json() : expectation(state, source, "teamPowerContext", window, 3);
    }
    return {};
}

// Unlike the power contexts, a candidate without a verdict gives way to the next one, so the order
// of the list is the order of precedence. The opening guide of the session profile stands in only
// when the coach plan has none.
Json expected_by_words(const PlanExpectation& plan) {
    const Json* identity = first_member(plan.live_policy_context, {"tacticalIdentity", "tactical_identity"});
    const Json* opening = opening_lane_guide(plan.role, plan.coach_plan);
    if (!opening) opening = opening_lane_guide(plan.role, plan.coach_session_profile);
    const std::pair<const char*, const Json*> candidates[] = {{"livePolicyContext.tacticalIdentity", identity},
                                                              {"coachPlan.focus", plan.coach_plan.find("focus")},
                                                              {"roleOpeningPlan", opening}};
    for (const auto& [source, value] : candidates) {
        if (!value || value->is_null()) continue;
        const std::string_view state = expected_by_wording(*value);
        if (!state.empty()) return expectation(state, source, "textEvidence", *value, 2);
    }
    return {};
}

// A contradiction outranks a swing: expected strong and now behind gives strong_now_behind, even
// if a lead was just lost. The swing decides where state and expectation agree, as when a plan
// that expects weakness is behind after losing a large lead. The result points to a constant or is
// null.
const Direction* direction_of(std::string_view expected, std::string_view actual, const Json& economy_swing) {
    if (expected == strong && actual == "behind") return &strong_now_behind;
    if (expected == weak && actual == "ahead") return &weak_now_ahead;
    const std::string_view swing = json_first_string(economy_swing, {"direction"});
    if (swing == "lead_to_deficit") return &swing_to_behind;
    return swing == "deficit_to_lead" ? &swing_to_ahead : nullptr;
}

Json actual_power(const Json& power, std::string_view state, double game_time) {
    const Json* source = power.find("source");
    Json actual = Json::object(
        {{"source", source ? *source : "runtime_power_state"}, {"state", state}, {"gameTime", to_tenths(game_time)}});
    for (const char* key : {"goldPhase", "goldDiff", "economySwing", "lanePressure", "healthPctSecondary"})
        actual.set(key, power[key]);
    return actual;
}

// The direction's own code comes first, followed by the runtime evidence, of which only texts are
// taken over.
Json evidence_for(const Direction& direction, const Json& power) {
    Json evidence = Json::array({direction.evidence});
    for (const Json& item : power["evidence"].items())
        if (item.is_text()) evidence.push(item);
    return evidence;
}

}

Json detect_expectation_deviation(const PlanExpectation& plan) {
    constexpr double first_turn = 240;  // seconds
    // Written as a negated comparison so that a NaN time ends here too. At 239.9 seconds it is too
    // early, at 240 it counts.
    if (!(plan.game_time >= first_turn)) return {};
    const std::string_view actual = json_first_string(plan.power, {"state"});
    // Any other state, such as an even one or none at all, leaves nothing that could contradict
    // the plan, and no swing is looked at either.
    if (!one_of(actual, {"ahead", "behind"})) return {};
    Json expected = expected_by_power_context(plan);
    if (expected.is_null()) expected = expected_by_words(plan);
    if (expected.is_null()) return {};
    // The state is read from expected before that value is moved into the record below. The chosen
    // direction is a constant and isn't touched by the move.
    const Direction* direction = direction_of(text_of(expected["state"]), actual, plan.power["economySwing"]);
    if (!direction) return {};

    // The stability member only tells how long the direction has to hold. No time is kept here, so
    // the same deviation is returned on each call while it lasts, and waiting is up to the caller.
    Json deviation = Json::object(
        {{"deviationKind", "expectation_vs_actual"},
         {"deviationDirection", direction->name},
         {"role", match_role_label(plan.role)},
         {"expected", std::move(expected)},
         {"actual", actual_power(plan.power, actual, plan.game_time)},
         {"evidence", evidence_for(*direction, plan.power)},
         {"target", plan_change_target_title(plan.role, direction->name)},
         {"roleAdjustment", plan_change_role_adjustment(plan.role, direction->name)},
         {"stability",
          Json::object({{"requiredMs", turning_point_holds_ms},
                        {"policy", "same economy or lane-power direction must persist before requesting AI"}})},
         {"policy",
          "compare expected lane/phase power with economy or lane-priority runtime state; do not treat generic plan "
          "mismatch as a turning point"}});
    set_both(deviation, "transitionPoint", "transition_point", direction->transition_point);
    set_both(deviation, "replanPolicy", "replan_policy", direction->replan_policy);
    return deviation;
}

}
