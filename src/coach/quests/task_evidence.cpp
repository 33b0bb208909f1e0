/*
 * Turns evaluators' findings into task events, one event for each finding and in the order they
 * came. Nothing is filtered or deduplicated while booking; build_task_progress does that later,
 * before points are summed. A booking preset decides the method name and whether the event counts,
 * and the small predicates at the end let evaluators pick findings by method or by kind of death.
 */
#include "coach/quests/task_evidence.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/match_fields.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/task_events.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

namespace {

std::string_view method_of(const Json& event) { return json_first_string(event, {"methodId", "method_id"}); }
std::string_view type_of(const Json& event) { return json_first_string(event, {"eventType", "event_type"}); }

// The finding's own method name wins if the booking allows it and the name isn't empty; otherwise
// the booking's name is used. The multi-task flag is set on counted events alone, as uncounted
// ones return first.
Json book(std::string_view task_id, const EvidenceBooking& booking, const Json& evidence) {
    const std::string_view own = booking.takes_own_method ? method_of(evidence) : std::string_view(),
                           method_id = own.empty() ? booking.method_id : own;
    if (!booking.is_counted) return build_uncounted_task_event(task_id, method_id, evidence);
    Json event = build_task_event(task_id, method_id, evidence);
    if (booking.is_multi_task) set_both(event, "multiTaskAttribution", "multi_task_attribution", true);
    return event;
}

}

std::vector<Json> book_evidence(std::string_view task_id, const EvidenceBooking& booking,
                                std::span<const Json> evidence) {
    std::vector<Json> events;
    for (const Json& each : evidence) events.push_back(book(task_id, booking, each));
    return events;
}

std::vector<Json> book_tower_or_soft_window(std::string_view task_id, std::span<const Json> evidence) {
    std::vector<Json> events;
    for (const Json& each : evidence)
        events.push_back(book(task_id, type_of(each) == "tower_taken" ? tower_record : soft_window, each));
    return events;
}

std::vector<Json> book_death_windows(std::string_view task_id, const Json& task, std::string_view method_id,
                                     std::span<const Json> evidence) {
    // The type comes from the task's own method, and "death_window" stands in if that method names
    // none.
    const std::string_view own_type = type_of(find_completion_method(task, method_id)),
                           type = own_type.empty() ? "death_window" : own_type;
    std::vector<Json> events;
    for (const Json& each : evidence) {
        // Works on a copy, since the evidence is read-only here. Both spellings are overwritten,
        // so a reader of either finds the same method and type.
        Json window = each;
        set_both(window, "methodId", "method_id", method_id);
        set_both(window, "eventType", "event_type", type);
        events.push_back(build_task_event(task_id, method_id, window));
    }
    return events;
}

std::vector<Json> book_evidence(std::string_view task_id, std::span<const MethodEvidence> evidence) {
    std::vector<Json> events;
    for (const auto& [method_id, each] : evidence) events.push_back(build_task_event(task_id, method_id, each));
    return events;
}

std::vector<Json> task_progress_events_for_methods(const Json& quest_state, std::string_view task_id,
                                                   Words method_ids) {
    const Json& record = previous_task_record(quest_state, task_id);
    std::vector<Json> earned;
    for (const Json& event : first_present_key(record, {"progressEvents", "progress_events"}).items())
        if (is_by_method(event, method_ids)) earned.push_back(event);
    return earned;
}

bool is_by_method(const Json& event, Words method_ids) { return one_of(method_of(event), method_ids); }

bool is_player_death(const Json& event) { return type_of(event) == "player_death"; }

// Needs the exact confirmed value: a death with another quality, or with none noted, is not of low
// value.
bool is_low_value_death(const Json& event) {
    return is_player_death(event) && event["evidence"]["deathQuality"] == Json("low_value_confirmed");
}

}
