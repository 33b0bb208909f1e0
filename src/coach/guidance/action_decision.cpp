/*
 * Describes what a status calls to do as one JSON decision and writes it into the status. The data
 * sets the order: the role's decision yields a StatusAction, both go into build_action_decision,
 * and stamp_status puts the result into bubble and note. For a jungler it also adds a verdict and
 * a live state, drawn from the finished bubble. Several fields are kept under two spellings, and
 * both have to be written together so that readers of either find the same.
 */
#include "coach/guidance/action_decision.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/game/match_fields.hpp"
#include "coach/context/status_bubble.hpp"
#include "coach/jungle/jungle_live_state.hpp"

namespace tarnivel::coach {

namespace {

Json lane_of(std::string_view state_key) {
    const std::string_view lane = detect_lane_in_text(state_key);
    return lane.empty() ? Json() : Json(lane);
}

// Replaces whatever else stood there, null or text for instance, with an empty object, so that
// members can be set in it.
Json& object_member(Json& value, std::string_view key) {
    Json& member = value.member(key);
    if (!member.is_object()) member = Json::object();
    return member;
}

// A jungler's status names its evidence instead of a decision.
Json jungle_role_decision(const Json& bubble, std::string_view state_key, std::string_view observation_key) {
    const Json& evidence = bubble["evidence"];
    const Json& resource = evidence["resourceDecision"];
    const bool is_objective = state_key.starts_with("objective_resource");
    const std::string_view tone = text_of(bubble["tone"]);
    const Json veto = Json::array({"selected_action_veto"});

    // An objective that is a clear "go" has no missing evidence to list; with another tone the
    // resource decision's list is taken over.
    Json missing =
        is_objective && tone != "go" ? present_or(resource, {"missingEvidence"}, Json::array()) : Json::array();
    // Only an explicit false counts; readiness that isn't known adds no gate.
    if (evidence["selfReadiness"]["permission"].as_bool() == false) missing.push("self_combat_readiness");
    Json blocked = Json::array();
    // A danger always names a reason: the general veto stands in where the resource decision gives
    // no risks, and for whatever isn't an objective.
    if (tone == "danger") blocked = is_objective ? present_or(resource, {"riskReasons"}, veto) : veto;
    return Json::object({
        {"action", status_action_family(state_key)},
        {"targetLane", lane_of(state_key)},
        {"targetChampion", is_objective ? Json() : evidence["jungleGankWindow"]["enemyChampion"]},
        {"targetObjective", is_objective ? evidence["objectiveWindow"]["key"] : Json()},
        {"passedGates", is_objective ? present_or(resource, {"stableEvidence"}, Json::array())
                                     : Json::array({"native_jungle_action_arbitration"})},
        {"missingGates", std::move(missing)},
        {"blockedGates", std::move(blocked)},
        {"evidenceRefs", Json::array({observation_key, "statusBubble.evidence"})},
    });
}

// What the jungle's other readers take from the status that was chosen
struct JungleView {
    Json verdict, state;
};

// Verdict and state are both drawn from the bubble before the verdict is written into it. The
// bubble's evidence must be an object by then, which stamp_status sees to.
JungleView add_jungle_view(Json& bubble, const Json& tracking, JungleStatusMoment moment) {
    JungleView view{.verdict = evaluate_jungle_status(bubble, moment), .state = {}};
    view.state = build_jungle_live_state(bubble, view.verdict, tracking, moment);
    bubble.member("evidence").set("jungleLiveVerdict", view.verdict);
    return view;
}

// Without a jungle view, only the bubble is copied. An existing "jungleState" is extended but a
// missing one isn't created, unlike "status".
void mirror_in_authority(Json& authority, const Json& bubble, const JungleView* jungle) {
    authority.set("statusBubble", bubble);
    object_member(authority, "status").set("selected", bubble);
    if (!jungle) return;
    for (const char* key : {"jungleLiveVerdict", "jungle_live_verdict"}) authority.set(key, jungle->verdict);
    for (const char* key : {"jungleLiveState", "jungle_live_state"}) authority.set(key, jungle->state);
    if (!std::as_const(authority)["jungleState"].is_object()) return;
    authority.member("jungleState").set("jungleLiveVerdict", jungle->verdict);
    authority.member("jungleState").set("jungleLiveState", jungle->state);
}

}

// The result refers into the status and mustn't outlive it. The second spelling is asked only if
// the first has no decision.
const Json& status_action_decision(const Json& status) {
    const Json& decision = status["statusBubble"]["evidence"]["actionDecision"];
    return decision.is_null() ? status["status_bubble"]["evidence"]["actionDecision"] : decision;
}

std::uint64_t action_decision_expires_at_ms(const Json& status) {
    return status_action_decision(status)["expiresAtMs"].as_u64().value_or(0);
}

std::string_view status_action_family(std::string_view state_key) {
    struct Family {
        std::string_view part, name;
    };
    // The first part found in the key wins, so the order matters: "countergank" contains "gank"
    // too and must meet "counter" first. Likewise a key with both "low_health" and "recall" means
    // to back off.
    constexpr Family families[] = {{"counter", "countergank"},
                                   {"gank", "gank"},
                                   {"objective", "resource_support"},
                                   {"resource", "resource_support"},
                                   {"low_health", "back_off"},
                                   {"survival", "back_off"},
                                   {"recall", "recall"}};
    const auto* family = std::ranges::find_if(families, [&](const Family& f) { return state_key.contains(f.part); });
    return family == std::end(families) ? "hold" : family->name;
}

Json status_role_decision(const Json& bubble, std::string_view role, std::string_view state_key,
                          std::string_view observation_key) {
    const Json& own = role_decision_of(bubble["evidence"]);
    return own.is_null() && role == "JUNGLE" ? jungle_role_decision(bubble, state_key, observation_key) : own;
}

// Works with a null decision as well: then action and lane come from the state key, while champion
// and objective stay null.
StatusAction status_action(const Json& role_decision, std::string_view state_key) {
    StatusAction action{
        .action = std::string(role_decision["action"].as_text().value_or(status_action_family(state_key))),
        .candidate = std::string(text_of(role_decision["candidateAction"])),
        .lane = present_or(role_decision, {"targetLane"}, lane_of(state_key)),
        .champion = role_decision["targetChampion"],
        .objective = first_present_key(role_decision, {"targetObjective", "objective"}),
    };
    // Without a candidate of its own, the action is its own candidate, so that the field is never
    // empty where an action is named.
    if (action.candidate.empty()) action.candidate = action.action;
    return action;
}

Json build_action_decision(const Json& role_decision, const StatusAction& action, std::string_view verdict,
                           Json missing_gates, const DecisionMoment& moment) {
    // The difference is unsigned, so the expiry mustn't lie before now. It carries the expiry over
    // to the game's clock: 4500 ms left at game time 600 gives 604.5.
    const auto remaining_ms = static_cast<double>(moment.expires_at_ms - moment.now_ms);
    return Json::object({
        {"schemaVersion", "status_action_decision_v1"},
        {"role", moment.role},
        {"action", action.action},
        {"candidateAction", action.candidate},
        {"targetLane", action.lane},
        {"targetChampion", action.champion},
        {"targetObjective", action.objective},
        {"verdict", verdict},
        {"epoch", moment.epoch},
        {"revision", moment.revision},
        {"issuedAtMs", moment.issued_at_ms},
        {"sourceObservationKey", moment.observation_key},
        {"observedAtMs", moment.observed_at_ms},
        {"gameTime", moment.game_time},
        {"expiresAtMs", moment.expires_at_ms},
        {"expiresAtGameTime", moment.game_time + remaining_ms / 1000},
        {"passedGates", present_or(role_decision, {"passedGates"}, Json::array({"native_role_rules"}))},
        {"missingGates", std::move(missing_gates)},
        {"blockedGates", present_or(role_decision, {"blockedGates"},
                                    verdict == "danger" ? Json::array({"selected_action_veto"}) : Json::array())},
        {"evidenceRefs", present_or(role_decision, {"evidenceRefs"}, Json::array({moment.observation_key}))},
        {"taskProgressEligible", false},
    });
}

// Works on its own copy of the bubble and finishes it before handing it out, since the authorities
// and the status receive copies that later changes wouldn't reach.
void stamp_status(Json& status, Json bubble, const Json& decision, const DecisionMoment& moment) {
    object_member(bubble, "evidence").set("actionDecision", decision);
    // The value is copied before set is called, as adding a member could move the one that key
    // points to.
    if (const Json* key = bubble.find("stateKey")) bubble.set("state_key", Json(*key));
    bubble.set("schemaVersion", "tarnivel_status_bubble_v1");
    bubble.set("gameTime", moment.game_time);
    // A source that is already named stays; otherwise a jungler's bubble gets
    // "native_jungle_status".
    if (text_of(std::as_const(bubble)["source"]).empty())
        bubble.set("source", fmt::format("native_{}_status", ascii_lower(moment.role)));

    status.set("statusTone", decision["verdict"]);
    status.set("status_tone", decision["verdict"]);
    status.set("displayDurationMs", moment.expires_at_ms - moment.now_ms);
    status.set("gameTime", moment.game_time);
    // Changes with role, epoch or revision, so a revised decision gets a key of its own:
    // "native_status:JUNGLE:a:2" becomes "native_status:JUNGLE:a:3".
    status.set("priorityKey", fmt::format("native_status:{}:{}:{}", moment.role, moment.epoch, moment.revision));
    status.set("bubbleVariant", "status_signal");
    status.set("displayMode", "status_only");

    Json& note = object_member(status, "coachNote");
    note.set("message",
             fmt::format("{}：{}", text_of(std::as_const(bubble)["label"]), text_of(std::as_const(bubble)["short"])));
    note.set("gameTime", moment.game_time);
    note.set("displayed", false);
    object_member(note, "evidence").set("actionDecision", decision);

    // Comes after the decision is in the bubble, which the verdict is drawn from, and before the
    // copies below, which have to carry that verdict.
    std::optional<JungleView> jungle;
    if (moment.role == "JUNGLE")
        jungle = add_jungle_view(bubble,
                                 std::as_const(status)["runtimeAuthority"]["jungleState"]["enemyJungleTrackingState"],
                                 {moment.game_time, moment.now_ms});
    // Only authorities that are already objects are updated; none is created.
    for (const char* key : {"runtimeAuthority", "runtime_authority"})
        if (std::as_const(status)[key].is_object())
            mirror_in_authority(status.member(key), bubble, jungle ? &*jungle : nullptr);
    // The copy has to come first, because the next line moves the bubble away.
    status.set("status_bubble", bubble);
    status.set("statusBubble", std::move(bubble));
}

}
