/*
 * Makes one evidence record out of a sidecar reading. A ready observation serves as the base,
 * otherwise the record starts empty. Raw media fields are removed, then status, times and policy
 * are written over what the observation had under those names. The facts are derived last, because
 * they depend on the schema, id and availability set before them.
 */
#include "services/evidence/visual_evidence_record.hpp"
#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/json_members.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/core/text.hpp"
#include "services/evidence/visual_facts.hpp"

namespace tarnivel::evidence {

namespace {

// Compared by exact key, so a name has to be listed in each spelling that can occur.
constexpr std::string_view raw_media[] = {
    "base64",     "bytes",       "debug",  "debugFrame", "debug_frame", "detectedObjects", "detected_objects",
    "detections", "frame",       "frames", "image",      "imageData",   "image_data",      "jpeg",
    "ocrResults", "ocr_results", "pixels", "raw",        "rawFrame",    "raw_frame"};

void strip_raw_visual_fields(Json& value) {
    erase_members(value, [](const Json::Member& member) {
        return std::ranges::find(raw_media, member.key) != std::end(raw_media);
    });
}

Json availability_of(std::string_view status, const VisualEvidenceInput& input) {
    const bool is_ready = status == "ready";
    const Json reason = text_or_null(trim(input.reason));
    // The reason is null only for a ready record. Otherwise a blank one gets a stock text, so that
    // a record that can't be used still says why.
    Json availability = Json::object({{"status", status},
                                      {"reason", is_ready           ? Json()
                                                 : reason.is_null() ? Json("normalized_evidence_unavailable")
                                                                    : reason},
                                      {"usable", is_ready}});
    set_both(availability, "sourceAvailable", "source_available", input.source_available);
    set_both(availability, "qualityAccepted", "quality_accepted", is_ready);
    return availability;
}

Json policy() {
    Json policy = Json::object();
    set_both(policy, "decisionUse", "decision_use", "status_or_explanation_only");
    set_both(policy, "taskProgressEligible", "task_progress_eligible", false);
    set_both(policy, "rawPromptAllowed", "raw_prompt_allowed", false);
    set_both(policy, "rawMediaStored", "raw_media_stored", false);
    set_both(policy, "compatibilityFields", "compatibility_fields", "read_only_mirror");
    return policy;
}

std::string evidence_id(const VisualEvidenceInput& input, std::string_view status) {
    const std::string_view frame_id = trim(input.source_frame_id);
    const std::string frame = !frame_id.empty()            ? std::string(frame_id)
                              : input.source_game_time_sec ? fmt::format("game-{:.3f}", *input.source_game_time_sec)
                                                           : "no-frame";
    return fmt::format("ostrel:{}:{}", frame, status);
}

// When the picture was taken, unless the two times can't belong together
void add_capture_time(Json& record, const VisualEvidenceInput& input) {
    constexpr std::uint64_t longest_delay_ms = 10'000;
    const auto &captured = input.captured_at_ms, &observed = input.observed_at_ms;
    // The order is tested before the unsigned subtraction, which would wrap for a capture later
    // than its observation. Captured at 1000, an observation at 11000 still counts and one at
    // 11001 doesn't.
    if (captured && observed && *observed >= *captured && *observed - *captured <= longest_delay_ms)
        set_both(record, "sourceCapturedAtMs", "source_captured_at_ms", *captured);
}

}

Json build_visual_evidence_record(VisualEvidenceInput input) {
    // Ready needs an observation: with null the status falls to unavailable, not to degraded. A
    // word that isn't known ends there too.
    const bool is_ready = input.status == "ready" && !input.observation.is_null();
    const std::string_view status = is_ready ? "ready" : input.status == "degraded" ? "degraded" : "unavailable";
    // The observation may be moved from after this, so nothing below may read it through input.
    // One that isn't an object, such as an array, gives an empty base.
    Json record = is_ready && input.observation.is_object() ? std::move(input.observation) : Json::object();
    strip_raw_visual_fields(record);

    const auto& observed = input.observed_at_ms;
    set_both(record, "schemaVersion", "schema_version", "tarnivel_visual_evidence_v1");
    set_both(record, "evidenceId", "evidence_id", evidence_id(input, status));
    record.set("source", "ostrel_sidecar");
    set_both(record, "sourceStatus", "source_status", trim(input.source_status));
    set_both(record, "sourceFrameId", "source_frame_id", text_or_null(trim(input.source_frame_id)));
    set_both(record, "sourceGameTimeSec", "source_game_time_sec", input.source_game_time_sec);
    set_both(record, "observedAtMs", "observed_at_ms", observed);
    set_both(record, "generatedAtMs", "generated_at_ms", input.generated_at_ms);
    // Without an observation time the age is null rather than 0, which would pass for brand new.
    set_both(record, "ageMs", "age_ms", observed ? Json(ms_since(*observed, input.generated_at_ms)) : Json());
    record.set("availability", availability_of(status, input));
    if (is_ready) {
        // Null leaves in place any lane pressure that the observation brought itself.
        if (!input.lane_pressure.is_null())
            set_both(record, "lanePressure", "lane_pressure", std::move(input.lane_pressure));
        if (!input.lane_pressure_rolling.is_null())
            set_both(record, "lanePressureRolling", "lane_pressure_rolling", std::move(input.lane_pressure_rolling));
        add_capture_time(record, input);
    }
    record.set("policy", policy());
    add_visual_facts(record);
    return record;
}

}
