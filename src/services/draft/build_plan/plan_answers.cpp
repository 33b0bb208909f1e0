/*
 * Decides what an answer or a failure from the backend does to a BuildPlanSession. apply_response
 * and apply_failure both close the request first and ignore it if it is no longer the one in
 * flight. A valid answer to current inputs goes to accept, which stores the plan, the gold amounts
 * to watch and the time to ask again. A failure or an invalid answer goes to fail, which drops the
 * plan and sets a pause that grows with each failure in a row. The revision numbers in the request
 * show whether the inputs changed while it was out.
 */
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/game/patch_version.hpp"
#include "services/backend/endpoints.hpp"
#include "services/draft/build_plan/plan_session.hpp"

// What the backend answers, and what becomes of the plan when it doesn't.
namespace tarnivel::draft {

namespace {

constexpr double soonest_recheck = 1, latest_recheck = 15;  // seconds
constexpr double failure_pauses[] = {2, 5, 10, 20, 30};
constexpr double unavailable_pauses[] = {30, 60, 120, 300};

// The pause after so many in a row; the last one stays.
template <std::size_t N>
double pause_after(const double (&pauses)[N], std::size_t count) {
    // count must be at least 1, because 0 would wrap round to a huge index; the callers raise
    // their counter first. With five pauses, the seventh in a row gives min(7, 5) - 1 = 4, the
    // last one.
    return pauses[std::min(count, N) - 1];
}

bool is_retryable(const Json& response) {
    return one_of(response["reason"], {"catalog_unavailable", "build_version_mismatch", "catalog_version_mismatch",
                                       "build_release_unavailable"});
}

// "unknown" is what the picture holds when no version was told. Null stands for it here, and an
// answer is compared with that.
Json asked_version(const Json& body) {
    return body["gameVersion"].as_text() == "unknown" ? Json() : body["gameVersion"];
}

// An answer that doesn't mention a version passes. One that does must repeat the version asked
// for, or null if none was known.
bool agrees_on_version(const Json& response, const Json& body) {
    const Json* version = response.find("gameVersion");
    return !version || *version == asked_version(body);
}

std::string_view basis_of(const Json& response) {
    const Json* basis = response.find("basis");
    return basis ? text_of(*basis) : "adaptive_plan";
}

// The patch must be readable and the same in both places. If a version was asked for, the answer
// must also state one; agrees_on_version has by then compared it.
bool is_valid_reference(const Json& response, const Json& body) {
    const Json& patch = response["sourcePatch"];
    return parse_game_version(patch) && response["source"]["patch"] == patch &&
           (asked_version(body).is_null() || response.contains("gameVersion"));
}

bool is_valid_plan(const Json& response, const BuildPlanSession::Request& request, const Json& body) {
    if (!build_plan_response_matches(response, request, body) || !agrees_on_version(response, body) ||
        !one_of(response["status"], {"unavailable", "complete", "ready"}))
        return false;
    if (basis_of(response) == "statistical_reference") return is_valid_reference(response, body);
    // Without knowing the game's version nobody can plan for it.
    return basis_of(response) == "adaptive_plan" &&
           (!asked_version(body).is_null() || response["status"].as_text() == "unavailable");
}

}

// Ties an answer to its question: the three revisions come from the request, while match, champion
// and role come from the body that was sent.
bool build_plan_response_matches(const Json& response, const BuildPlanSession::Request& request, const Json& body) {
    return response["schemaVersion"].as_text() == "build_plan_v1" &&
           response["requestRevision"].as_u64() == request.revision &&
           response["inventoryRevision"].as_u64() == request.inventory &&
           response["lockRevision"].as_u64() == request.lock && response["matchId"] == body["matchId"] &&
           response["championId"] == body["player"]["championId"] && response["role"] == body["role"];
}

// The amounts of gold at which a new plan may be worth asking for. A statistical reference has
// none, and neither does an answer that says false for "autoGoldEligible".
std::vector<double> build_plan_gold_thresholds(const Json& response, const Json& body) {
    const Json& decision = response["decision"];
    if (basis_of(response) == "statistical_reference" || decision["autoGoldEligible"].as_bool() == false) return {};
    std::vector<double> thresholds;
    const auto add = [&](std::optional<double> price) {
        if (price) thresholds.push_back(*price);
    };
    add(usable_amount(response["target"]["remainingCost"]));
    for (const Json& comparison : decision["comparisons"].items())
        for (const char* side : {"candidateRemainingCost", "baselineRemainingCost"})
            add(usable_amount(comparison[side]));
    const auto gold = usable_amount(body["currentGold"]);
    const auto needed = usable_amount(response["purchasePlan"]["goldNeededForNextPurchase"]);
    // What is needed is counted from the gold sent along, in whole coins: 812.6 in hand and 300
    // needed give 812 + 300 = 1112.
    if (gold && needed) add(std::floor(*gold) + *needed);
    sort_and_unite(thresholds);
    return thresholds;
}

// True if the answer still matters. The generation is compared after expire, so that a change made
// there counts as well.
bool BuildPlanSession::close_request(const Request& request, double now) {
    if (in_flight_ != request) return false;
    in_flight_.reset();
    expire(now);
    return generation_ == request.generation;
}

bool BuildPlanSession::inputs_changed(const Request& request) const {
    return inventory_revision_ != request.inventory || lock_revision_ != request.lock ||
           input_revision_ != request.input;
}

// The counter goes up before the pause is chosen: the first failure waits 2 seconds, the second 5,
// and from the fifth on it stays at 30. The codes in the last line are also kept in stopped_.
void BuildPlanSession::fail(std::string_view code, double now) {
    drop_plan("unavailable", code);
    ++failures_;
    needs_refresh_ = true;
    failure_pause_until_ = now + pause_after(failure_pauses, failures_);
    if (one_of(code, {"request_rejected", "auth_required", backend::not_offered})) stopped_ = code;
}

void BuildPlanSession::apply_failure(const Request& request, std::string_view code, double now) {
    if (!close_request(request, now)) return;
    // A plan that was being refreshed is dropped even if the inputs have changed since, but such
    // an outdated failure doesn't lengthen the pause.
    if (is_refreshing()) drop_plan("unavailable", code);
    if (!live_.is_null() && !inputs_changed(request)) fail(code, now);
}

// Any answer that isn't worth repeating ends the row and clears the pause. Otherwise the third in
// a row, for example, waits 120 seconds.
void BuildPlanSession::pace_unavailable(const Json& response, double now) {
    if (!is_retryable(response)) {
        unavailable_pause_until_ = 0;
        unavailable_answers_ = 0;
        return;
    }
    ++unavailable_answers_;
    unavailable_pause_until_ = now + pause_after(unavailable_pauses, unavailable_answers_);
    scheduled_refresh_ = unavailable_pause_until_;
}

// State and thresholds of one basis mean nothing to the other, so they go, and the raised
// generation and lock revision set older requests apart. The first basis of a session changes
// nothing.
void BuildPlanSession::change_basis(std::string_view basis) {
    if (!basis_.empty() && basis_ != basis) {
        ++generation_;
        ++lock_revision_;
        previous_state_ = {};
        gold_thresholds_.clear();
    }
    basis_ = basis;
}

void BuildPlanSession::accept(const Json& body, const Json& response, double now) {
    change_basis(basis_of(response));
    const Json& state = response["state"];
    // Must follow change_basis, which clears this field when the basis changes.
    previous_state_ = basis_ == "adaptive_plan" && state.is_object() ? state : Json();
    set_status(text_of(response["status"]), {});
    failures_ = 0;
    failure_pause_until_ = 0;
    scheduled_refresh_.reset();
    // Kept within 1 to 15 seconds: 0.2 becomes 1 and 60 becomes 15. Without a usable number no
    // recheck is planned.
    if (const auto pause = usable_amount(response["decision"]["recheckAfterSeconds"]))
        scheduled_refresh_ = now + std::clamp(*pause, soonest_recheck, latest_recheck);
    gold_thresholds_ = build_plan_gold_thresholds(response, body);
    // Gold goes on changing while the request is out. If it crossed one of the new thresholds
    // between the body sent and the live picture, the plan is already due for a refresh.
    const bool knows_gold = usable_amount(body["currentGold"]) && usable_amount(std::as_const(live_)["currentGold"]);
    if (knows_gold && crosses_threshold(body["currentGold"], std::as_const(live_)["currentGold"]))
        needs_refresh_ = true;
    // Comes after the recheck was planned, because for a retryable reason it replaces that time
    // with the longer pause.
    pace_unavailable(response, now);
    set_plan(response);
    refreshing_since_.reset();
}

void BuildPlanSession::apply_response(const Request& request, const Json& body, const Json& response, double now) {
    if (!close_request(request, now) || live_.is_null()) return;
    if (!inputs_changed(request))
        return is_valid_plan(response, request, body) ? accept(body, response, now)
                                                      : fail("invalid_plan_response", now);
    // An answer to older inputs only tells when to ask again.
    if (agrees_on_version(response, body) && build_plan_response_matches(response, request, body) &&
        response["status"].as_text() == "unavailable" && is_retryable(response))
        pace_unavailable(response, now);
}

}
