/*
 * Edits soft events in place as JSON: one function gives an event its label and points, the other
 * marks its evidence as a resource trade within a time window.
 */
#include "coach/jungle/soft_events.hpp"

namespace tarnivel::coach {

void set_soft_event_points(Json& event, std::string_view label, std::int64_t points) {
    if (!event.is_object()) return;
    event.set("label", label);
    event.set("points", points);
    // The points are repeated in the domain record if the event has one; none is created.
    if (std::as_const(event)["domain"].is_object()) event.member("domain").set("points", points);
}

// An event without an evidence object stays unchanged.
void mark_resource_trade_attribution(Json& event, double window_seconds) {
    if (!std::as_const(event)["evidence"].is_object()) return;
    Json& evidence = event.member("evidence");
    for (const char* key : {"resourceTradeWindowSec", "resource_trade_window_sec"}) evidence.set(key, window_seconds);
    for (const char* key : {"resourceTradeAttribution", "resource_trade_attribution"}) evidence.set(key, true);
}

}
