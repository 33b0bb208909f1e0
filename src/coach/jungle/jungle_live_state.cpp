/*
 * Turns a status bubble into two machine-readable documents. evaluate_jungle_status condenses the
 * bubble into a verdict with an action kind, colour, lane, confidence and reasons, and
 * build_jungle_live_state wraps that verdict with the evidence, the tracking and a decision trace.
 * The verdict has to be built first, because without an object verdict the second step returns
 * null. Both calls need the same bubble and moment, or their times and evidence won't agree.
 * Nothing is kept between calls.
 */
#include "coach/jungle/jungle_live_state.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/match_fields.hpp"
#include "coach/context/status_bubble.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view source = "native_jungle_live_state";

struct Colour {
    std::string_view tone, name, confidence;
};
// Looks the trimmed tone up in a fixed table, so " go " gives green with high confidence. The
// match is case-sensitive. A tone outside the table, an empty one included, gives the unknown row
// instead of failing. The rows are static, so the returned reference stays valid.
const Colour& colour_of(std::string_view tone) {
    static constexpr Colour colours[] = {{"go", "green", "high"},
                                         {"prepare", "yellow", "medium"},
                                         {"stable", "blue", "verified"},
                                         {"danger", "red", "high"}};
    static constexpr Colour unknown{"", "unknown", "unknown"};
    const auto* found = std::ranges::find(colours, trim(tone), &Colour::tone);
    return found == std::end(colours) ? unknown : *found;
}

// The evidence may use either spelling of its keys, and the first one listed that is present wins.
// The result may refer into the evidence, so it mustn't be used after that document is gone.
const Json& gank_window_of(const Json& evidence) {
    return first_present_key(evidence, {"jungleGankWindow", "jungle_gank_window"});
}
const Json& rescue_window_of(const Json& evidence) {
    return first_present_key(evidence, {"lowHpRescueWindow", "low_hp_rescue_window"});
}
const Json& resource_decision_of(const Json& evidence) {
    return first_present_key(evidence, {"resourceDecision", "resource_decision"});
}

// Collects distinct reasons in order of arrival and stops at eight, so earlier sources win when
// there are many. It stores views, not texts, so what was added must stay alive until json() is
// called.
class Reasons {
public:
    // Trimming comes before the checks, so the same reason with other padding counts once and a
    // blank one is dropped. A ninth reason is ignored without a sign to the caller.
    void add(std::string_view reason) {
        constexpr std::size_t most = 8;
        reason = trim(reason);
        if (!reason.empty() && found_.size() < most && std::ranges::find(found_, reason) == found_.end())
            found_.push_back(reason);
    }
    void add_members(const Json& record, Keys names) {
        for (std::string_view name : names) add(text_of(record[name]));
    }
    void add_lists(const Json& record, Keys names) {
        for (std::string_view name : names)
            for (const Json& reason : record[name].items()) add(text_of(reason));
    }
    Json json() const { return found_; }

private:
    std::vector<std::string_view> found_;
};

// The order of the calls is the order of priority, because Reasons stops at eight. With ten
// distinct reasons in the resource decision, the state key and the first seven of them fill the
// list, and neither window adds anything.
Json reasons_json(std::string_view state_key, const Json& evidence) {
    Reasons reasons;
    reasons.add(state_key);
    reasons.add_lists(resource_decision_of(evidence), {"riskReasons", "risk_reasons", "missingEvidence",
                                                       "missing_evidence", "stableEvidence", "stable_evidence"});
    reasons.add_members(gank_window_of(evidence), {"targetReason", "target_reason", "policy", "selfPositionSource",
                                                   "windowType", "strongProximitySource"});
    reasons.add_members(rescue_window_of(evidence), {"source", "strongProximitySource", "strong_proximity_source"});
    return reasons.json();
}

Json decision_trace(const Json& verdict) {
    Json trace = in_both_spellings({{"schemaVersion", "jungle_decision_trace_v1"},
                                    {"selectedStateKey", verdict["stateKey"]},
                                    {"selectedVerdict", verdict},
                                    {"postgameReviewEligible", true}});
    // These two keys are single words that read the same in both spellings, so they are set once,
    // outside in_both_spellings.
    trace.set("source", "local_runtime_status");
    trace.set("displayed", true);
    return trace;
}

}

// Returns null when the state key maps to no known gank action; build_jungle_live_state takes that
// null as its sign to return null too.
Json evaluate_jungle_status(const Json& bubble, JungleStatusMoment moment) {
    // The same span in two units, one for the game clock and one for wall time. Change them
    // together, or the two expiry fields will disagree.
    constexpr double valid_sec = 15;
    constexpr std::uint64_t valid_ms = 15'000;
    const std::string_view state_key = json_first_string(bubble, {"stateKey", "state_key"}),
                           kind = gank_action_of_state_key(state_key);
    if (kind == "unknown") return {};
    const std::string_view tone = json_first_string(bubble, {"tone", "status", "state"});
    const Colour& colour = colour_of(tone);
    const Json& evidence = bubble["evidence"];
    const auto lane = normalize_lane(text_of(gank_window_of(evidence)["lane"]));
    const Json& objective = first_present_key(evidence, {"objectiveWindow", "objective_window"})["key"];

    // At game time 600 the verdict expires at 615, and at now_ms 1'000'000 it expires at
    // 1'015'000. A game time that isn't finite has no usable sum, so expiresAt is then 0 while the
    // wall-time expiry still holds.
    Json verdict =
        in_both_spellings({{"schemaVersion", "jungle_live_verdict_v1"},
                           {"stateKey", state_key},
                           {"gameTime", to_tenths(moment.game_time)},
                           {"expiresAt", std::isfinite(moment.game_time) ? to_tenths(moment.game_time + valid_sec) : 0},
                           {"expiresAtUnixMs", moment.now_ms + valid_ms}});
    verdict.set("kind", kind);
    verdict.set("color", colour.name);
    verdict.set("tone", tone);
    for (const char* wording : {"copyId", "situation", "options"}) verdict.set(wording, bubble[wording]);
    verdict.set("label", json_first_string(bubble, {"label"}));
    verdict.set("short", json_first_string(bubble, {"short", "detail"}));
    // The lane of the gank window wins. The state key's text decides only when that lane is absent
    // or can't be normalised.
    verdict.set("lane", lane.value_or(detect_lane_in_text(state_key)));
    verdict.set("objective", text_of(objective));
    verdict.set("confidence", colour.confidence);
    verdict.set("reasons", reasons_json(state_key, evidence));
    verdict.set("source", source);
    return verdict;
}

// The verdict must come from this same bubble, since the evidence is read from the bubble again
// here. The tracking is passed on as it stands, whatever it says about being available.
Json build_jungle_live_state(const Json& bubble, const Json& verdict, const Json& tracking, JungleStatusMoment moment) {
    if (!verdict.is_object()) return {};
    const Json& evidence = bubble["evidence"];
    Json state = in_both_spellings({{"schemaVersion", "jungle_live_state_v1"},
                                    {"gameTime", to_tenths(moment.game_time)},
                                    {"updatedAt", moment.now_ms},
                                    {"selectedVerdict", verdict},
                                    {"enemyJungleTrackingState", tracking}});
    copy_both_spellings(state, evidence, "lowHpRescueWindow", "low_hp_rescue_window");
    state.set("source", source);
    // The same verdict appears three times: here, as selectedVerdict, and inside the decision
    // trace. A change to its shape reaches readers of each.
    state.set("selected", verdict);
    state.set("lanes", Json::object({{"top", first_present_key(evidence, {"topLane", "top_lane"})},
                                     {"mid", first_present_key(evidence, {"midLane", "mid_lane"})},
                                     {"bot", first_present_key(evidence, {"botLane", "bot_lane"})}}));
    state.set("gankWindow", gank_window_of(evidence));
    state.set("resourceDecision", resource_decision_of(evidence));
    state.set("decisionTrace", decision_trace(verdict));
    state.set("policy", Json::object({{"local_state_machine_hot_path", true},
                                      {"backend_realtime_tip_not_required_for_status", true},
                                      {"fixed_template_route", true},
                                      {"no_fallback_copy_without_signal", true}}));
    return state;
}

}
