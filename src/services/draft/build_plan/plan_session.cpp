/*
 * Turns a stream of match pictures into two things: requests for the backend and payloads for the
 * overlay. A picture enters through observe, which compares it with the one before and decides
 * whether the plan may stay, must be looked over or has to go. take_request then hands out one
 * request at a time, stamped with the revisions of that moment, so that a later answer can be
 * measured against what has changed since. Whatever alters the state is told by take_news, which
 * compares the header and the plan revision with those last told. Expiry has no timer of its own:
 * it happens when observe, take_request or the owner calls expire.
 */
#include "services/draft/build_plan/plan_session.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/laning.hpp"
#include "services/backend/endpoints.hpp"

// The match goes on, and the plan with it. What the backend answers: plan_answers.cpp.
namespace tarnivel::draft {

namespace {

constexpr double picture_lasts = 5, refresh_lasts = 5;  // seconds

// Copies only the listed fields, so other parts of the answer, such as catalogHash, stay in plan_
// and don't reach the overlay. Anything but an object gives null, which lets set_plan compare "no
// plan" with "no plan" as equal.
Json payload_plan(const Json& plan) {
    if (!plan.is_object()) return {};
    Json shown = Json::object();
    for (const char* name :
         {"schemaVersion", "policyVersion", "basis", "sourcePatch", "gameVersion", "source",
          "inventoryIdentityVerified", "status", "reason", "target", "alternatives", "route", "coverage", "adjustment",
          "lockCompleted", "purchasePlan", "inventoryProgress", "decision"})
        if (const Json* part = plan.find(name)) shown.set(name, *part);
    return shown;
}

// Leaves out what moves with every picture, gold and the clock, since otherwise each tick would
// look like a new input. The clock survives only as a flag that turns over once laning_ends is
// reached; a missing gameTime counts as 0, so as laning.
Json stable_part(const Json& picture) {
    Json stable = picture;
    for (const char* name : {"__shadowObservation", "currentGold", "gameTime"}) stable.erase(name);
    stable.set("teamPhase",
               usable_amount(picture["gameTime"]).value_or(0) >= laning_ends);  // another plan may be right
    stable.member("player").erase("observedAtGameTime");
    for (const char* side : {"allies", "enemies"})
        for (Json& player : stable.member(side).items()) player.erase("observedAtGameTime");
    return stable;
}

// The order of the four matters: is_other_identity compares them place by place, so whoever builds
// an identity to pass there must keep to it.
Json identity_of(const Json& picture) {
    return Json::array({picture["matchId"], picture["player"]["championId"], picture["role"], picture["gameVersion"]});
}

}

// Refuses what isn't a number, NaN, infinity and negative amounts. Zero is usable, so an empty
// purse differs from an unknown one.
std::optional<double> usable_amount(const Json& value) {
    const auto amount = value.as_f64();
    return amount && std::isfinite(*amount) && *amount >= 0 ? amount : std::nullopt;
}

void BuildPlanSession::set_status(std::string_view status, std::optional<std::string> reason) {
    status_ = status;
    reason_ = std::move(reason);
}

// plan_ is always replaced, but the revision rises only when the part for the overlay differs.
// take_news looks at the revision alone, so shown_plan_ must not be changed elsewhere without
// raising it.
void BuildPlanSession::set_plan(Json plan) {
    plan_ = std::move(plan);
    Json shown = payload_plan(plan_);
    if (shown == shown_plan_) return;
    shown_plan_ = std::move(shown);
    ++plan_revision_;
}

void BuildPlanSession::drop_plan(std::string_view status, std::string_view reason) {
    set_plan({});
    refreshing_since_.reset();
    set_status(status, std::string(reason));
}

// Once planning is stopped for this match, its reason outweighs the caller's: the overlay shows
// "unavailable" and doesn't wait for a plan that nobody will make.
void BuildPlanSession::await_plan(std::string_view reason) {
    stopped_ ? drop_plan("unavailable", *stopped_) : drop_plan("waiting", reason);
}

// Without the early return, a caller that hides on every tick would raise the revisions each time.
// in_flight_ stays, so take_request still holds back while an old request is out; that request
// carries the former generation. What was last told stays too, so that take_news notices the
// change.
void BuildPlanSession::hide(std::string_view status, std::string_view reason) {
    if (!identity_ && status_ == status && reason_ == reason) return;
    drop_plan(status, reason);
    ++generation_;
    ++lock_revision_;
    ++input_revision_;
    session_key_.reset();
    identity_.reset();
    live_ = previous_state_ = stable_input_ = {};
    basis_.clear();
    gold_thresholds_.clear();
    scheduled_refresh_.reset();
    failure_pause_until_ = unavailable_pause_until_ = 0;
    failures_ = unavailable_answers_ = 0;
    has_live_data_ = needs_refresh_ = false;
    stopped_.reset();
}

// Only ends a session bound to another key. The new key isn't kept here; observe does that with
// the first picture.
void BuildPlanSession::bind_to(const std::string& session_key) {
    if (session_key_ && session_key_ != session_key) hide("hidden", "session_changed");
}

// Counters rise only while there is something to lose. After the first call live_ is null, the
// plan is gone and the status isn't "hidden", so repeated calls leave them alone. The identity and
// stable_input_ remain: if the same match comes back unchanged, observe sees no new input, and
// needs_refresh_ set here is what brings the next request.
void BuildPlanSession::invalidate(std::string_view reason) {
    if (!live_.is_null() || has_plan() || status_ == "hidden") {
        ++generation_;
        ++input_revision_;
    }
    live_ = {};
    await_plan(reason);
    // A pending switch of target was timed against an unbroken view of the match, so only these
    // fields are emptied; the rest of the state still goes back to the backend.
    if (previous_state_.is_object())
        for (const char* name :
             {"pendingTargetItemId", "pendingSinceGameTime", "pendingEvidenceKey", "pendingLastObservedGameTime"})
            previous_state_.set(name, nullptr);
    needs_refresh_ = true;
    scheduled_refresh_.reset();
}

void BuildPlanSession::lose_sight(std::string_view reason, bool has_live_data) {
    invalidate(reason);
    has_live_data_ = has_live_data;
}

bool BuildPlanSession::refreshes_too_long(double now) const {
    return refreshing_since_ && now - *refreshing_since_ >= refresh_lasts;
}

// The limits differ at the edge: a picture from second 10 still counts at 15 and goes just after,
// while a refresh begun at 10 is over at 15. If the picture goes first, invalidate also ends the
// refresh, so the second check does nothing.
void BuildPlanSession::expire(double now) {
    if (!live_.is_null() && now - live_at_ > picture_lasts) invalidate("snapshot_stale");
    if (refreshes_too_long(now)) await_plan("refresh_expired");
}

// A null in the new identity means "not known yet" and matches anything, but a null in the bound
// one doesn't match a known value. Without a bound identity, or with another number of entries,
// nothing is called different.
bool BuildPlanSession::is_other_identity(const Json& identity) const {
    if (!identity_ || identity.size() != identity_->size()) return false;
    return !std::ranges::equal(identity.items(), std::as_const(*identity_).items(),
                               [](const Json& now, const Json& bound) { return now.is_null() || now == bound; });
}

// Having exactly the price counts as reaching it: with a threshold of 1000, going from 950 to 1000
// crosses, from 1000 to 1200 doesn't. Gold becoming known or unknown also counts as crossing.
bool BuildPlanSession::crosses_threshold(const Json& before, const Json& after) const {
    const auto old_gold = usable_amount(before), new_gold = usable_amount(after);
    if (!old_gold || !new_gold) return old_gold.has_value() != new_gold.has_value();
    return std::ranges::any_of(gold_thresholds_,
                               [&](double price) { return (*old_gold >= price) != (*new_gold >= price); });
}

// New input ends the pause after failures, since another question may succeed. The pause after
// "unavailable" answers stays in force.
void BuildPlanSession::change_input() {
    ++input_revision_;
    needs_refresh_ = true;
    failure_pause_until_ = 0;
    failures_ = 0;
}

// Keeps the first start, so that a run of changes can't push the end of the refresh further and
// further away.
void BuildPlanSession::begin_refresh(double now) {
    if (!refreshing_since_) refreshing_since_ = now;
}

std::optional<Json> BuildPlanSession::observe(Json picture, const std::string& session_key, double now) {
    Json identity = identity_of(picture);
    const auto old_time = usable_amount(std::as_const(live_)["gameTime"]);
    const auto new_time = usable_amount(std::as_const(picture)["gameTime"]);
    std::optional<Json> between;
    // A game clock that runs backwards also means another match, even if the identity is the same.
    // The hidden state is taken as news at once, because the steps below would overwrite it before
    // anybody could tell it.
    if ((identity_ && *identity_ != identity) || (session_key_ && session_key_ != session_key) ||
        (old_time && new_time && *old_time > *new_time)) {
        hide("hidden", "session_changed");
        between = take_news();
    }
    // Must come before live_at_ is renewed: after a gap of more than five seconds the old plan
    // goes, even though a fresh picture has just arrived.
    expire(now);
    if (!identity_) {
        ++generation_;
        identity_ = std::move(identity);
        session_key_ = session_key;
        set_status("waiting", "plan_pending");
        needs_refresh_ = true;
    }

    // before refers to live_ itself, so live_ may be replaced only after the last comparison, at
    // the end.
    const Json& before = live_;
    const Json& after = picture;
    Json stable = stable_part(picture);
    if (stable != stable_input_) {
        change_input();
        // Rises with any change of the stable part, not just of the player's items.
        ++inventory_revision_;
        // With the same items the old plan stays visible while it is looked over. With other
        // items, or no earlier picture, it may advise something already bought, so it is dropped.
        const bool has_same_items = !before.is_null() && before["player"]["items"] == after["player"]["items"];
        if (has_same_items && has_plan() && shows_plan())
            begin_refresh(now);
        else
            await_plan("plan_pending");
        stable_input_ = std::move(stable);
    } else if (crosses_threshold(before["currentGold"], after["currentGold"])) {
        // Crossing a price only asks again: the plan stays as it is, no refresh is shown and the
        // inventory revision doesn't move.
        change_input();
    }
    has_live_data_ = true;
    live_at_ = now;
    live_ = std::move(picture);
    return between;
}

std::optional<BuildPlanSession::Ask> BuildPlanSession::take_request(double now) {
    expire(now);
    // A change that arrives while a request is out sets needs_refresh_ again, so it isn't lost: it
    // is asked for once in_flight_ is free and no pause holds it back.
    const bool is_due = needs_refresh_ || (scheduled_refresh_ && now >= *scheduled_refresh_);
    if (in_flight_ || stopped_ || now < failure_pause_until_ || now < unavailable_pause_until_ || live_.is_null() ||
        !is_due)
        return {};
    if (has_plan() && shows_plan()) begin_refresh(now);
    ++request_revision_;
    // The stamp and the body are taken from the same state, without a step between them, so the
    // revisions describe exactly the picture that is sent.
    in_flight_ = Request{generation_, request_revision_, inventory_revision_, lock_revision_, input_revision_};
    needs_refresh_ = false;
    scheduled_refresh_.reset();

    Json body = live_;
    body.set("requestRevision", request_revision_);
    body.set("inventoryRevision", inventory_revision_);
    body.set("lockRevision", lock_revision_);
    body.set("previousState", previous_state_);
    body.set("lockedTargetItemId", nullptr);
    body.set("selectedTargetItemId", nullptr);
    return Ask{*in_flight_, std::move(body)};
}

// Gold and game time are part of the header, so a change in either is news to take_news even when
// the plan stands still.
Json BuildPlanSession::header() const {
    const bool lacks_version = reason_ == "game_version_unknown";
    return Json::object({{"schemaVersion", "build_overlay_v1"},
                         {"generation", generation_},
                         {"status", status_},
                         {"refreshing", is_refreshing()},
                         {"reason", reason_},
                         {"reasonCode", lacks_version ? Json("version_unknown") : Json(reason_)},
                         {"currentGold", live_["currentGold"]},
                         {"gameTime", live_["gameTime"]},
                         {"locale", locale_},
                         {"lockedTargetItemId", nullptr},
                         {"lockRevision", lock_revision_}});
}

Json BuildPlanSession::payload() const {
    // Repeats the header as last told, to fit the sequence number beside it; only before the first
    // news is one made afresh.
    Json payload = told_header_.is_null() ? header() : told_header_;
    payload.set("plan", shown_plan_);
    payload.set("sequence", sequence_);
    return payload;
}

// Where no service plans items, a panel that says so each time would only be in the way.
bool BuildPlanSession::has_surface() const { return status_ != "hidden" && stopped_ != backend::not_offered; }

std::optional<Json> BuildPlanSession::take_news() {
    Json now = header();
    if (now == told_header_ && plan_revision_ == told_plan_revision_) return {};
    told_header_ = std::move(now);
    told_plan_revision_ = plan_revision_;
    ++sequence_;
    return payload();
}

std::optional<GoldObservation> BuildPlanSession::auto_gold_observation(double now) const {
    return is_refreshing() ? std::nullopt : gold_for_target(now);
}

std::optional<GoldObservation> BuildPlanSession::gold_for_target(double now) const {
    const Json& target = plan_["target"];
    const auto item = target["itemId"].as_i64();
    const auto cost = usable_amount(target["remainingCost"]), gold = usable_amount(live_["currentGold"]);
    // The flags autoGoldEligible and owned block only when they are plainly false or true; a
    // missing one lets the plan pass. Item 0 counts as no item.
    if (!has_live_data_ || plan_["basis"].as_text() == "statistical_reference" ||
        plan_["decision"]["autoGoldEligible"].as_bool() == false || status_ != "ready" ||
        now - live_at_ > picture_lasts || plan_["status"].as_text() != "ready" || item.value_or(0) == 0 || !cost ||
        !gold || target["owned"].as_bool() == true)
        return {};
    const Json& purchase = plan_["purchasePlan"];
    const bool completes = purchase["status"].as_text() == "ready" && purchase["targetCompleted"].as_bool() == true;
    // Enough gold alone isn't enough: with 3000 against a cost of 2900, affordable is still false
    // unless the purchase plan is ready and completes the target.
    return GoldObservation{generation_, *item, *gold >= *cost && completes};
}

// While the shown plan is only looked over, it still tells what to buy: else its reminder would break off each time.
Json BuildPlanSession::purchase_context(double now) const {
    // The picture must be no more than five seconds old and not from the future, and the plan must
    // name the same match, role and champion as the picture.
    const Json& player = live_["player"];
    if (!has_live_data_ || live_.is_null() || now < live_at_ || now - live_at_ > picture_lasts ||
        refreshes_too_long(now) || plan_["basis"].as_text() != "adaptive_plan" ||
        plan_["matchId"] != live_["matchId"] || plan_["role"] != live_["role"] ||
        plan_["championId"] != player["championId"])
        return {};

    Json context = Json::object({{"schemaVersion", "native_build_purchase_context_v1"},
                                 {"matchId", live_["matchId"]},
                                 {"role", live_["role"]},
                                 {"gameTime", live_["gameTime"]}});
    // A finished build still gives a context, with a null target, so that a reader can tell
    // "nothing left to buy" from "nobody knows", which is null.
    if (status_ == "complete" && plan_["status"].as_text() == "complete" &&
        plan_["inventoryProgress"]["valid"].as_bool() == true) {
        context.set("binding", Json::array({generation_, player["items"], lock_revision_, "complete"}));
        context.set("target", nullptr);
        context.set("canComplete", false);
        return context;
    }

    const auto gold = gold_for_target(now);
    // Here missing fields do block: advisoryOnly must be plainly true, shopVerified plainly false,
    // and the purchase must be for the very item that the gold was measured against.
    const Json& purchase = plan_["purchasePlan"];
    if (!gold || purchase["schemaVersion"].as_text() != "build_purchase_plan_v1" ||
        purchase["priceBasis"].as_text() != "catalog_standard" || purchase["advisoryOnly"].as_bool() != true ||
        purchase["shopVerified"].as_bool() != false || purchase["targetItemId"].as_i64() != gold->item ||
        !one_of(purchase["status"], {"waiting", "ready"}))
        return {};
    // Gathers what the advice rests on. Gold, game time and canComplete stay outside, so the
    // binding doesn't change merely because the player earns gold.
    context.set("binding", Json::array({generation_, live_["matchId"], player["championId"], live_["role"],
                                        player["items"], lock_revision_, gold->item, plan_["target"]["remainingCost"],
                                        plan_["catalogHash"], live_["locale"], plan_["policyVersion"]}));
    context.set("target", plan_["target"]);
    context.set("canComplete", gold->affordable);
    context.set("inventory", player["items"]);
    context.set("currentGold", live_["currentGold"]);
    return context;
}

}
