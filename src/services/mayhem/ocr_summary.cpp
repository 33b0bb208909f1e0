/*
 * Condenses the record of the last screen reading into a small object with one fixed spelling of
 * its keys. summarize_mayhem_ocr takes the slots from the panel, has each one condensed by
 * summarize_ocr_slot, and adds figures about the panel and its capture environment. The small
 * readers at the top look a value up under several names and turn an absent or unsuitable one into
 * null or an empty text, so an incomplete record still gives a summary.
 */
#include "services/mayhem/ocr_summary.hpp"
#include "base/core/json_bounds.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::mayhem {

namespace {

using Names = std::initializer_list<std::string_view>;  // the record has been written in two spellings

const Json& value_of(const Json& object, Names names) {
    // Static, because a reference to it is returned and must outlive the call.
    static const Json nothing;
    const Json* found = first_member(object, names);
    return found ? *found : nothing;
}
// The view points into the record itself, so it must not be kept longer than the panel. Absent and
// non-text values both become empty.
std::string_view text(const Json& object, Names names) { return value_of(object, names).as_text().value_or(""); }
std::string_view text_or(std::string_view own, std::string_view other) { return own.empty() ? other : own; }
Json number(const Json& object, Names names) { return value_of(object, names).as_f64(); }
// Whole numbers pass unchanged and other numbers are rounded, so 2.6 becomes 3. Anything else, a
// number written as text included, becomes null.
Json integer(const Json& object, Names names) {
    const Json& value = value_of(object, names);
    if (value.as_i64()) return value;
    return value.is_number() ? Json(rounded_i64(*value.as_f64())) : Json();
}

// Null timings stay null, which tells "not measured" from an object whose steps are null because
// they held no numbers.
Json summarize_detector_timings(const Json& timings) {
    if (timings.is_null()) return {};
    Json summary = Json::object();
    for (const std::string_view step : {"preprocess", "inference", "decode", "total"})
        summary.set(step, number(timings, {step}));
    return summary;
}

Json summarize_calibration(const Json& calibration) {
    if (calibration.is_null()) return {};
    return Json::object({{"dx", integer(calibration, {"dx"})},
                         {"dy", integer(calibration, {"dy"})},
                         {"locked", calibration["locked"]},
                         {"offsetStreak", integer(calibration, {"offsetStreak", "offset_streak"})},
                         {"source", text(calibration, {"source"})}});
}

// The text that was read is replaced by its length in characters, which still shows whether
// anything was read. Keep the text itself out when adding members here. The matched name is kept,
// but cut to 80 characters.
Json summarize_ocr_slot(const Json& slot) {
    constexpr std::size_t longest_name = 80;
    return Json::object(
        {{"slotIndex", integer(slot, {"slotIndex", "slot_index", "offeredIndex", "offered_index"})},
         {"matchState", text(slot, {"matchState", "match_state"})},
         {"matchedId", integer(slot, {"matchedId", "matched_id", "augmentId", "augment_id"})},
         {"matchedKey", text(slot, {"matchedKey", "matched_key", "augmentKey", "augment_key"})},
         {"matchedName",
          shortened_text(text(slot, {"matchedName", "matched_name", "augmentName", "augment_name"}), longest_name)},
         {"ocrTextLength", count_characters(text(slot, {"text", "ocrText", "ocr_text"}))},
         {"confidence", number(slot, {"confidence", "ocrConfidence", "ocr_confidence"})},
         {"detectorConfidence", number(slot, {"detectorConfidence", "detector_confidence"})},
         {"slotSource", text(slot, {"slotSource", "slot_source"})},
         {"ocrEngine", text(slot, {"ocrEngine", "ocr_engine"})},
         {"configuredOcrEngine", text(slot, {"configuredOcrEngine", "configured_ocr_engine"})},
         {"capturePreference", text(slot, {"capturePreference", "capture_preference"})},
         {"captureBackend", text(slot, {"captureBackend", "capture_backend"})},
         {"ocrVariant", text(slot, {"ocrVariant", "ocr_variant"})},
         {"panelScore", number(slot, {"panelScore", "panel_score"})},
         {"panelVisibleSlots", integer(slot, {"panelVisibleSlots", "panel_visible_slots"})},
         {"calibration", summarize_calibration(slot["calibration"])},
         {"timings", summarize_detector_timings(slot["timings"])},
         {"detectorTimings", summarize_detector_timings(value_of(slot, {"detectorTimings", "detector_timings"}))}});
}

// The panel may be a bare array of slots or an object that holds them. The span refers to the
// panel's own items and copies nothing.
std::span<const Json> slots_of(const Json& panel) {
    return (panel.is_array() ? panel : value_of(panel, {"slots", "detections"})).items();
}

}

Json summarize_mayhem_ocr(const Json& panel) {
    Json summary = Json::object({{"schemaVersion", "mayhem_ocr_log_summary_v1"}, {"available", !panel.is_null()}});
    // With no panel the summary ends here, with a diagnosis in place of the other members.
    if (panel.is_null()) {
        summary.set("diagnosis", "no_cached_detection");
        return summary;
    }
    constexpr std::size_t most_slots = 3;
    const auto all = slots_of(panel);
    Json slots = Json::array();
    // first() must not ask for more than the span holds, hence the min. Of four slots the first
    // three are summarised; of two, both.
    for (const Json& slot : all.first(std::min(all.size(), most_slots))) slots.push(summarize_ocr_slot(slot));

    const Json& environment = value_of(panel, {"environment", "captureEnvironment", "capture_environment"});
    // The panel's own value wins, and the environment's steps in when that is empty.
    // captureBackend below is spelled out because the environment has a further name for it,
    // "backend", which isn't looked up in the panel.
    const auto own_or_environment = [&](Names names) { return text_or(text(panel, names), text(environment, names)); };
    const Json recognised = integer(panel, {"recognizedCount", "recognized_count"});
    const Json& used_detector = value_of(environment, {"detectorFallbackUsed", "detector_fallback_used"});
    // A braced list is evaluated from left to right, so slots.size() is read before the last entry
    // moves slots away. Keep "slots" last. Without a count of its own, a panel of four slots
    // reports three recognised, since the limit has already been applied.
    for (const Json::Field& member : std::initializer_list<Json::Field>{
             {"sourceSchemaVersion", text(panel, {"schemaVersion", "schema_version"})},
             {"panelStatus", text(panel, {"panelStatus", "panel_status"})},
             {"recognizedCount", recognised.is_null() ? Json(slots.size()) : recognised},
             {"panelSlotCount", value_of(panel, {"panelSlots", "panel_slots"}).items().size()},
             {"updatedAt", value_of(panel, {"updatedAt", "updated_at"})},
             {"configuredOcrEngine", own_or_environment({"configuredOcrEngine", "configured_ocr_engine"})},
             {"capturePreference", own_or_environment({"capturePreference", "capture_preference"})},
             {"captureBackend", text_or(text(panel, {"captureBackend", "capture_backend"}),
                                        text(environment, {"captureBackend", "capture_backend", "backend"}))},
             {"detectorFallbackUsed", used_detector.as_bool()},
             {"totalTimingMs", number(environment, {"totalTimingMs", "total_timing_ms"})},
             {"slots", std::move(slots)}})
        summary.set(member.key, std::move(member.value));
    return summary;
}

}
