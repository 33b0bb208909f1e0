/*
 * Builds the events that tell the backend what became of a decision, and posts them. Page reports
 * are checked against the decision kept as shown in the pilot's state, while the discarded and
 * delivered events are built from the decision they are given. Each event carries the same
 * identity fields, copied from the decision itself. Building only reads the state and sends
 * nothing; posting is a separate call.
 */
#include "coach/advice/support_pilot_events.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/guidance/decision_records.hpp"
#include "services/backend/service.hpp"

namespace tarnivel::coach {

namespace {

const Keys identity{"recordId", "gameId", "accountKey", "windowId"};

Json event_about(const Json& decision, std::string_view name) {
    Json event = Json::object({{"event", name}});
    for (std::string_view key : identity) event.set(key, decision[key]);
    return event;
}

}

std::optional<Json> record_support_decision_event(const SupportPilotState& pilot, const Json& report,
                                                  std::string_view game_id, std::string_view account_key) {
    if (pilot.shown.is_null() || !pilot.observation) return {};
    const Json &event = report["event"], &reason = report["reasonCode"];
    // Feedback needs one of the four reasons, while "viewed" must come without a reason text. Any
    // other event name leaves this false.
    const bool is_complete = event.as_text() == "feedback"
                                 ? one_of(reason, {"helpful", "outdated", "disruptive", "wrong_advice"})
                                 : event.as_text() == "viewed" && !reason.is_text();
    // agree_on() also accepts a field that both sides lack, so game and account are compared with
    // the caller's values as well.
    if (!is_complete || game_id != pilot.observation->window_key || pilot.shown["gameId"].as_text() != game_id ||
        pilot.shown["accountKey"].as_text() != account_key || !agree_on(report, pilot.shown, identity))
        return {};
    // Reading the name is sound here because is_complete holds only for the texts "feedback" and
    // "viewed".
    Json record = event_about(pilot.shown, *event.as_text());
    record.set("reasonCode", reason.is_text() ? reason : Json());
    record.set("gameTimeMs", game_time_ms(pilot.observation->game_time));
    return record;
}

Json discarded_decision_event(const Json& decision) {
    Json event = event_about(decision, "discarded");
    event.set("reasonCode", "stale");
    // A decision without a numeric observation time is reported with game time 0.
    event.set("gameTimeMs", game_time_ms(decision["observedAtGameTime"].as_f64().value_or(0)));
    return event;
}

Json delivered_decision_event(const Json& decision, std::uint64_t game_time_ms) {
    Json event = event_about(decision, "delivered");
    event.set("gameTime", game_time_ms);
    return event;
}

Result<> post_support_pilot_event(const CoachServices& services, const Scope& scope, const std::string& token,
                                  const Json& event) {
    const auto answer = services.backend.ask_once(scope, {.endpoint = backend::endpoint::tip_events,
                                                          .body = event,
                                                          .limit = 2s,
                                                          .on_behalf_of = token,
                                                          .insists = true});
    // Status 0 counts as no answer at all; any other unsuccessful status counts as a refusal.
    if (answer.status == 0) return fail("support_pilot_event_unavailable");
    if (!answer.is_successful()) return fail("support_pilot_event_not_accepted");
    return {};
}

}
