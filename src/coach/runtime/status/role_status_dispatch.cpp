/*
 * Chooses a lane role's status by trying sources in order until one gives something. Lane
 * opportunity and trade are worked out once and shared by the evaluators. Top has its own chain,
 * which can end in the supply hint; other roles go to the bot levels evaluator. The result is null
 * when no source speaks up.
 */
#include "coach/runtime/status/role_status_dispatch.hpp"
#include "base/core/text.hpp"
#include "coach/context/status_copy.hpp"
#include "coach/facts/recall_opportunity.hpp"
#include "coach/lanes/lane_trade.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

// The top evaluator is asked only with fresh visual evidence. If it gives nothing, or wasn't
// asked, the general lane decision is tried. The supply hint comes last and only without fresh
// evidence: when the evidence is fresh and both say nothing, the status stays null.
Json top_status(LanesState& state, const RoleView& view, const LaneOpportunity& opportunity, const Json& trade) {
    const bool is_fresh = evidence::evidence_hp_ratio_fresh(view.visual_evidence, view.tick.now_ms);
    Json status = is_fresh ? evaluate_top_status(state.top, view, opportunity, trade) : Json();
    if (status.is_null()) status = decide_lane_role_status(MatchRole::top, opportunity, view.tick.game_time);
    return status.is_null() && !is_fresh ? build_supply_check_status(view.tick) : status;
}

// Picks the wording: 2 for the jungle, 1 for support, 0 for all others.
int supply_check_variant(MatchRole role) { return role == MatchRole::jungle ? 2 : role == MatchRole::support ? 1 : 0; }

}

Json dispatch_role_status(LanesState& state, const RoleView& view, std::string_view lane_key) {
    // Evaluated on every call, whichever role branch follows, because it also works on the
    // opportunity state kept between ticks.
    const LaneOpportunity opportunity = evaluate_lane_opportunity(state.opportunity, view, lane_key);
    const Json trade = evaluate_lane_trade(view.tick.role, view.quest_plan["laneMatchupPrior"]);
    Json status = view.tick.role == MatchRole::top
                      ? top_status(state, view, opportunity, trade)
                      : evaluate_bot_levels_status(state.bot_levels, view, opportunity, trade);
    const bool has_evidence = std::as_const(status)["statusBubble"]["evidence"].is_object();
    // When the opportunity led to no decision, its evidence is attached to the status so that the
    // reason can still be seen. A null status has no evidence object and is left as it is.
    if (has_evidence && !opportunity.decision && !opportunity.evidence.is_null())
        status.member("statusBubble").member("evidence").set("laneOpportunity", opportunity.evidence);
    return status;
}

// Null when there is no local recall state to base the hint on. The decision lists the recall
// value as passed but the safety of leaving as missing, which is why the tone is only "prepare"
// and no lane is targeted.
Json build_supply_check_status(const TickView& tick) {
    const std::string_view role = match_role_label(tick.role);
    if (!recall_local_state(tick.role, tick.match)) return {};
    // Source and state key are built from the lower-case label: TOP would give "native_top_status"
    // and "top_supply_check".
    const std::string key = ascii_lower(role);
    const Json decision = Json::object({{"role", role},
                                        {"action", "supply_check"},
                                        {"targetLane", nullptr},
                                        {"passedGates", Json::array({"official_recall_value"})},
                                        {"missingGates", Json::array({"local_departure_safety"})},
                                        {"blockedGates", Json::array()},
                                        {"evidenceRefs", Json::array({"liveclientdata.activePlayer"})},
                                        {"observedAtMs", tick.now_ms}});
    Json bubble = Json::object({{"schemaVersion", "tarnivel_status_bubble_v1"},
                                {"source", "native_" + key + "_status"},
                                {"tone", "prepare"},
                                {"stateKey", key + "_supply_check"},
                                {"evidence", Json::object({{"roleDecision", decision}})},
                                {"gameTime", tick.game_time}});
    Json status = Json::object({{"trigger", "status_signal"}, {"statusBubble", std::move(bubble)}});
    return compose_status_bubble_copy(
        std::move(status), lookup_status_label("{role}.supply_check.official", supply_check_variant(tick.role)),
        {.role = role});
}

}
