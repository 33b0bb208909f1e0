/*
 * Brings runtime events and the entries of a fallback timeline into one shape, so that the
 * episodes and the catalog needn't know where a sample came from. Events win: the timeline is read
 * only if there are no events, and the two are never mixed. Each sample gets an evidence id, a
 * time in milliseconds, a clock with its uncertainty and a cleaned value, with defaults where an
 * event doesn't say. Everything else finds a sample's time and id through the two readers at the
 * end.
 */
#include "services/recording/evidence_bundle/runtime_samples.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/decision_context/evidence_values.hpp"
#include "services/recording/documents/record_time.hpp"

namespace tarnivel::recording {

namespace {

// The default is built by the caller even if it isn't needed, and the record keeps its own value,
// as only a copy is returned.
Json or_else(const Json& record, std::string_view key, Json otherwise) {
    const Json* value = record.find(key);
    return value ? *value : std::move(otherwise);
}

// The uncertainty decides later whether one side's arrival can be put before the other's. An event
// without its own clock gets 1 ms. Two fallback samples get 3000 ms each, so they must lie more
// than 6000 ms apart to have an order.
Json clock(std::string_view source, int uncertainty_ms, int cadence_ms) {
    return Json::object({{"clockSource", source}, {"uncertaintyMs", uncertainty_ms}, {"sourceCadenceMs", cadence_ms}});
}

Json degradation(bool used, Json reason, Json missing) {
    return Json::object({{"used", used}, {"reason", std::move(reason)}, {"higherPriorityMissing", std::move(missing)}});
}

// The game time in the event comes before the recorded time, and with neither the event lands at
// 0.
std::uint64_t time_of_event(const Json& event) {
    const Json* told = first_member(event, {"gameTimeMs", "game_time_ms"});
    return told ? rounded_count(*told) : recorded_time_ms(event).value_or(0);
}

// Only the keys listed here reach the sample's value. The episodes read resourceDecision, status,
// positionSnapshot and teamfight from it, so without these they would find nothing in runtime
// events.
Json decision_of(const Json& event) {
    Json decision = Json::object();
    for (const char* key : {"role", "reason", "authorityFrameId", "status", "resourceDecision", "jungleLiveVerdict",
                            "decisionTrace", "camera", "objectiveState", "diagnostics", "positionSnapshot",
                            "questRuntimeState", "guidance", "teamfight", "claimPolicy", "ruleId", "logicalRuleId"})
        if (Json value = sanitize_evidence_json(event[key], 6, 24); !value.is_null())
            decision.set(key, std::move(value));
    return decision;
}

Json fallback_sample(const Json& entry, std::size_t position) {
    const std::uint64_t time = rounded_count(first_present_key(entry, {"game_time_ms", "gameTimeMs"}));
    const std::string_view bundle = trim(text_of(first_present_key(entry, {"sample_bundle_id", "sampleBundleId"})));
    // Without a bundle id, the position keeps apart entries of the same time: the fifth entry at
    // 61000 gets the id "sampled_runtime:61000:5", while its source ref ends in 61000 alone.
    const std::string name = bundle.empty() ? fmt::format("{}:{}", time, position + 1) : std::string(bundle),
                      reference = bundle.empty() ? std::to_string(time) : name;
    // The whole entry becomes the value here, not a list of chosen keys as for events. No sequence
    // number exists, so entries of one time stay in timeline order in the catalog.
    return Json::object({{"evidence_id", "sampled_runtime:" + name},
                         {"category", "runtime_sample_fallback"},
                         {"event_kind", "sampled_runtime_state"},
                         {"logical_path", "recording/live_client_samples/runtime_authority"},
                         {"game_time_ms", time},
                         {"sequence_no", nullptr},
                         {"time_quality", clock("recorded_live_client_sample", 3000, 3000)},
                         {"source", Json::object({{"schema", "recording_review_runtime_sample_v1"},
                                                  {"ref", "recording.live_client_samples/" + reference}})},
                         {"authority_tier", "derived_sampled_fallback"},
                         {"epistemic_scope", "sampled_runtime_state"},
                         {"delivery_status", or_else(entry, "status_delivery_status", "evaluated")},
                         {"value", sanitize_evidence_json(entry, 5, 16)},
                         {"degradation", degradation(true, "runtime_event_log_unavailable",
                                                     Json::array({"runtime_decision_event_v1"}))}});
}

}

// The position counts from 0 and only matters for an event without an id: the third one becomes
// "runtime_decision:unindexed:3". The same id also ends the default source ref.
Json runtime_decision_sample(const Json& event, std::size_t position) {
    const std::string_view named = trim(text_of(event["eventId"]));
    const std::string id =
        named.empty() ? fmt::format("runtime_decision:unindexed:{}", position + 1) : std::string(named);
    return Json::object(
        {{"evidence_id", id},
         {"category", or_else(event, "category", "runtime_decision")},
         {"event_kind", or_else(event, "eventKind", "runtime_event")},
         {"logical_path", or_else(event, "logicalPath", "runtime/decision_event")},
         {"game_time_ms", time_of_event(event)},
         {"sequence_no", event["sequenceNo"]},
         {"time_quality", or_else(event, "timeQuality", clock("live_client_game_time", 1, 1000))},
         {"source", Json::object({{"schema", or_else(event, "sourceSchema", "runtime_decision_event_v1")},
                                  {"ref", or_else(event, "sourceRef", "recording.runtime_decision_events/" + id)}})},
         {"authority_tier", or_else(event, "authorityTier", "derived_runtime_authority")},
         {"epistemic_scope", or_else(event, "epistemicScope", "decision_output")},
         {"delivery_status", or_else(event, "deliveryStatus", "evaluated")},
         {"value", decision_of(event)},
         {"degradation", or_else(event, "degradation", degradation(false, nullptr, Json::array()))}});
}

RuntimeSamples runtime_samples(std::span<const Json> events, const Json& fallback_summary) {
    RuntimeSamples found;
    // The size before the push is the event's position, as each event gives exactly one sample.
    for (const Json& event : events) found.samples.push_back(runtime_decision_sample(event, found.samples.size()));
    if (!events.empty()) return found;
    for (const Json& entry : fallback_summary["timeline"].items())
        found.samples.push_back(fallback_sample(entry, found.samples.size()));
    // An empty timeline doesn't count as a fallback, so a match with neither source gives no
    // samples and false.
    found.is_fallback = !found.samples.empty();
    return found;
}

std::uint64_t sample_time_ms(const Json& sample) { return rounded_count(sample["game_time_ms"]); }
// A view into the sample, valid only as long as the sample is neither changed nor destroyed. Ids
// are trimmed here, so references taken from it can be compared as they are.
std::string_view evidence_id_of(const Json& sample) { return trim(text_of(sample["evidence_id"])); }

}
