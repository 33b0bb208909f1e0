/*
 * Turns a piece of evidence into the event by which a task earns points, and gives it an identity
 * that stays the same whenever the same evidence comes back. build_task_event joins task, method
 * and source id into a key and hashes that key into the event id; dedupe_task_events later drops
 * events whose key it has already seen. Nothing random or taken from the clock goes into the key,
 * so stored events can be matched with newly built ones.
 */
#include "coach/quests/task_events.hpp"
#include <fmt/format.h>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::coach {

namespace {

// Evidence may have an id of its own; else its label tells it apart.
std::string source_event_id(std::string_view task_id, std::string_view method_id, const Json& evidence) {
    // An id of the evidence wins over its label. Without one, evidence for the same task and
    // method with equal labels gets the same id and so counts as the same.
    const std::string_view id = json_first_string(evidence, {"id", "eventId", "event_id"});
    if (!id.empty()) return std::string(id);
    return fmt::format("{}:{}:{}", task_id, method_id, json_first_string(evidence, {"label"}));
}

// All three spellings are set together, so a reader gets the same number from whichever it uses.
void set_points(Json& event, std::int64_t points) {
    event.set("points", points);
    set_both(event, "scorePoints", "score_points", points);
}

}

Json build_task_event(std::string_view task_id, std::string_view method_id, const Json& evidence) {
    // Evidence with the id e7 for task t and method m has the key t:m:e7, so the same evidence can
    // count once for each method. If the id was made from the label, task and method stand in the
    // key twice, which does no harm to its being unique.
    const std::string source_id = source_event_id(task_id, method_id, evidence),
                      key = fmt::format("{}:{}:{}", task_id, method_id, source_id);
    const std::string id = "qpe_" + task_event_hash(key);
    // These refer to values held elsewhere, mainly in the evidence, and are copied into the event
    // below.
    const Json &time = first_present_key(evidence, {"gameTimeSec", "game_time_sec"}),
               &type = first_present_key(evidence, {"eventType", "event_type"}),
               &domain_key = first_present_key(evidence, {"domainDedupeKey", "domain_dedupe_key"});
    // Evidence that gives only points 5 gets 5 as its score as well; without any number the score
    // is 0.
    const std::int64_t points = json_first_integer(evidence, {"scorePoints", "score_points", "points"}).value_or(0);
    // In the order of the keys, which is quickest: there are dozens of events on each tick.
    Json event = Json::object({{"dedupeKey", key},
                               {"dedupe_key", key},
                               {"domain", evidence["domain"]},
                               {"domainDedupeKey", domain_key},
                               {"domain_dedupe_key", domain_key},
                               {"eventId", id},
                               {"event_id", id},
                               {"evidence", evidence.contains("evidence") ? evidence["evidence"] : Json::object()},
                               {"gameTime", evidence["time"]},
                               {"gameTimeSec", time},
                               {"game_time", evidence["time"]},
                               {"game_time_sec", time},
                               {"label", evidence["label"]},
                               {"methodId", method_id},
                               {"method_id", method_id},
                               {"normalizedEventType", type},
                               {"normalized_event_type", type},
                               {"points", evidence["points"].as_i64().value_or(0)},
                               {"raw", evidence["raw"]},
                               {"scorePoints", points},
                               {"score_points", points},
                               {"source", evidence["source"]},
                               {"sourceEventId", source_id},
                               {"source_event_id", source_id},
                               {"taskInstanceId", task_id},
                               {"task_instance_id", task_id}});

    // Whichever spelling is present is written out under all three. Without one the keys are left
    // out, whereas a missing time or type still has its key.
    const Json& confidence = first_present_key(evidence, {"confidence", "confidenceLabel", "confidence_label"});
    if (!confidence.is_null()) {
        event.set("confidence", confidence);
        set_both(event, "confidenceLabel", "confidence_label", confidence);
    }
    return event;
}

// The key is the same as that of a counted event for the same evidence and method, so
// dedupe_task_events keeps only one of the two.
Json build_uncounted_task_event(std::string_view task_id, std::string_view method_id, const Json& evidence) {
    Json event = build_task_event(task_id, method_id, evidence);
    set_points(event, 0);
    event.set("counted", false);
    return event;
}

std::vector<Json> dedupe_task_events(std::vector<Json> events) {
    // Holds copies of the keys, not views, because erase_if moves events about while it runs and
    // views into them could go stale.
    std::set<std::string, std::less<>> seen;
    std::erase_if(events, [&](const Json& event) {
        const std::string_view key = json_first_string(event, {"dedupeKey", "dedupe_key", "eventId", "event_id"});
        return !key.empty() && !seen.emplace(key).second;
    });
    return events;
}

// Ids that others have stored rest on this start value, which isn't the usual one of this hash.
std::string task_event_hash(std::string_view text) {
    constexpr std::uint64_t start = 1469598103934665603u, prime = 1099511628211u;
    std::uint64_t hash = start;
    // The multiplication is meant to wrap at 64 bits. The cast matters for text beyond ASCII, such
    // as Chinese labels: a signed char would be extended with ones and change the stored ids.
    for (const char byte : text) hash = (hash ^ static_cast<unsigned char>(byte)) * prime;
    return fmt::format("{:016x}", hash);
}

// A role that normalize_role doesn't know ends as JUNGLE too, just like a missing one.
std::string_view quest_plan_role(const Json& plan) { return normalize_role(text_of(plan["role"])).value_or("JUNGLE"); }

}
