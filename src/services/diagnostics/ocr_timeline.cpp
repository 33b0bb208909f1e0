/*
 * Turns reports of readings and failures into events, folds repeats into the event they repeat,
 * and describes the result as JSON. Both record methods build an Event and pass it to record,
 * which updates the counter, the slowest events, the last event of its sort and the short list of
 * recent ones. Slowest and last events are copies, so they outlast their entry in the list. Events
 * keep the reports' string views, so the texts behind them must live as long as the timeline does.
 */
#include "services/diagnostics/ocr_timeline.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/numbers.hpp"
#include "services/diagnostics/session_identity.hpp"

namespace tarnivel::diagnostics {

namespace {

// With a 33rd event the oldest one leaves the list.
constexpr std::size_t capacity = 32;
// Counted from the last occurrence, not from the first, so a run may go on for longer: the same
// thing at 0, 4'000 and 8'000 ms is one event with three occurrences.
constexpr std::uint64_t repeats_within_ms = 5'000;

// Drops NaN, infinities and negative times, so that neither the comparisons for the peaks nor the
// JSON meet them. -0.0 passes the test for >= 0, which is why the sign is taken off afterwards.
std::optional<double> valid_ms(std::optional<double> ms) {
    return ms && std::isfinite(*ms) && *ms >= 0 ? std::optional(std::abs(*ms)) : std::nullopt;  // no "-0.0"
}

bool is_same_attempt(const CaptureAttempt& a, const CaptureAttempt& b) {
    return a.backend == b.backend && a.failure == b.failure;
}
// Leaves out the times and the measured window. They differ from one capture to the next, and with
// them hardly anything would count as a repeat.
bool is_same_capture(const OcrCaptureEvidence& a, const OcrCaptureEvidence& b) {
    return a.operation == b.operation && a.backend_preference == b.backend_preference &&
           std::ranges::equal(a.report.attempts, b.report.attempts, is_same_attempt);
}

// Empty when there are no captures or none has a valid time, so "not measured" never looks like 0
// ms.
std::optional<double> slowest(const std::vector<OcrCaptureEvidence>& captures) {
    std::optional<double> most;
    for (const OcrCaptureEvidence& each : captures)
        if (const auto ms = valid_ms(each.report.total_ms); ms && (!most || *ms > *most)) most = ms;
    return most;
}

// Copies just the listed keys. Whatever else the source holds stays out of the snapshot until its
// key is added to a list here.
Json selected(const Json& source, std::initializer_list<std::string_view> keys) {
    Json part = Json::object();
    for (const std::string_view key : keys) part.set(key, source[key]);
    return part;
}

Json call_json(const Json& call) {
    if (call.is_null()) return {};
    Json described = selected(call, {"contextAttempts", "firstFrameHresult", "lastFrameHresult"});
    described.set("timingsMs", selected(call, {"total", "contextResolve", "deviceCreate", "captureItem",
                                               "framePoolCreate", "sessionCreate", "sessionStart", "captureLockWait",
                                               "frameAcquire", "frameProcess", "frameClose", "other"}));
    return described;
}

Json session_json(const Json& session) {
    return session.is_null()
               ? Json()
               : selected(session, {"generation", "action", "invalidated", "invalidateReason", "minUpdateIntervalMs",
                                    "contextAgeMs", "borderlessRequested", "borderlessSetResult"});
}

// Each attempt tells its outcome by whether it has a failure: one that failed gets a code, one
// that captured has null there. What depends on the measured window is null without one, so an
// unknown size can't be taken for 0 by 0.
Json capture_json(const OcrCaptureEvidence& evidence) {
    const CaptureReport& report = evidence.report;
    Json attempts = Json::array();
    for (const CaptureAttempt& attempt : report.attempts)
        attempts.push(Json::object({{"backend", attempt.backend},
                                    {"outcome", attempt.failure ? "failed" : "captured"},
                                    {"code", attempt.failure ? Json(capture_status_text(*attempt.failure)) : Json()},
                                    {"elapsedMs", attempt.elapsed_ms}}));
    const auto& window = evidence.target;
    return Json::object(
        {{"operation", evidence.operation},
         {"backendPreference", evidence.backend_preference},
         {"finalBackend", last_successful_backend(report)},
         {"degradedSuccess", used_fallback(report)},
         {"attempts", std::move(attempts)},
         {"timingsMs",
          Json::object({{"geometry", report.validate_ms}, {"capture", report.capture_ms}, {"total", report.total_ms}})},
         {"clientSize",
          window ? Json::object({{"width", window->client.width}, {"height", window->client.height}}) : Json()},
         {"minimized", window ? Json(window->minimized) : Json()},
         {"likelyFullscreen", window ? Json(window->fills_monitor) : Json()},
         {"wgcSession", session_json(report.own_picture_session)},
         {"wgcCall", call_json(report.own_picture_call)}});
}
Json captures_json(const std::vector<OcrCaptureEvidence>& captures) {
    Json list = Json::array();
    for (const OcrCaptureEvidence& each : captures) list.push(capture_json(each));
    return list;
}

Json slots_json(const OcrSlotDiagnostics& slots) {
    return Json::object({{"panelGatePassed", slots.panel_gate_passed},
                         {"fixedTextMask", slots.fixed_text_mask},
                         {"fixedMatchedMask", slots.fixed_matched_mask},
                         {"fixedInferenceErrorMask", slots.fixed_inference_error_mask},
                         {"detectorAttempted", slots.detector_attempted},
                         {"detectorRescuedMask", slots.detector_rescued_mask},
                         {"visualHoldMask", slots.visual_hold_mask},
                         {"unknownNearestMask", slots.unknown_nearest_mask},
                         {"cursorOverSlotMask", slots.cursor_over_slot_mask},
                         {"catalogActiveCount", slots.catalog_active_count}});
}

// Empty text means "not known" in OcrWay, and null says so in the JSON.
Json text_or_null(std::string_view text) { return text.empty() ? Json() : Json(text); }

}

// Decides the kind of the event in record_observation. As the kind is compared too, a reading that
// needed a fallback is never folded into one that didn't.
bool OcrObservationReport::has_recovered() const {
    return std::ranges::any_of(captures, [](const auto& each) { return used_fallback(each.report); });
}

// Compares what was seen and how, not what it cost: times, counts of repeats, the transient flag
// and unknown titles play no part. A missing used_detector, as failures have it, counts as false.
bool OcrTimeline::Event::says_the_same(const Event& other) const {
    return std::tie(kind, stage, code, panel_status, recognised, way, slots) ==
               std::tie(other.kind, other.stage, other.code, other.panel_status, other.recognised, other.way,
                        other.slots) &&
           used_detector.value_or(false) == other.used_detector.value_or(false) &&
           std::ranges::equal(captures, other.captures, is_same_capture);
}

// Called on the older event, which keeps its first_ms and its peaks and takes the current values
// from the latest. With totals of 40, 90 and 60 ms it ends with three occurrences, a total of 60
// and a peak of 90 at the second one's time. An equal time doesn't move a peak, so the earliest
// one stands.
void OcrTimeline::Event::repeat(const Event& latest) {
    last_ms = latest.last_ms;
    ++repeats;
    if (latest.total_ms && (!peak_total_ms || *peak_total_ms < *latest.total_ms)) {
        peak_total_ms = latest.total_ms;
        peak_total_at_ms = latest.last_ms;
    }
    if (latest.peak_capture_ms && (!peak_capture_ms || *peak_capture_ms < *latest.peak_capture_ms)) {
        peak_capture_ms = latest.peak_capture_ms;
        peak_capture_at_ms = latest.last_ms;
        // The evidence is stored along with the peak, since the captures themselves are
        // overwritten below by those of the latest event.
        peak_captures = latest.captures;
    }
    total_ms = latest.total_ms;
    captures = latest.captures;
    unknown_titles = latest.unknown_titles;
}

// Gives a single event in full, with peaks beside latest values. Empty optionals stand for what
// wasn't reported, for example the code of an observation or the panel status of a failure.
Json OcrTimeline::Event::to_json(bool with_unknown_titles) const {
    Json event = Json::object({{"kind", kind},
                               {"occurredAtUnixMs", first_ms},
                               {"lastOccurredAtUnixMs", last_ms},
                               {"repeatCount", repeats},
                               {"stage", stage},
                               {"code", code},
                               {"transient", transient},
                               {"panelStatus", panel_status},
                               {"recognizedCount", recognised},
                               {"configuredOcrEngine", text_or_null(way.configured_engine)},
                               {"capturePreference", text_or_null(way.capture_preference)},
                               {"captureBackend", text_or_null(way.capture_backend)},
                               {"detectorFallbackUsed", used_detector},
                               {"slotDiagnostics", slots ? slots_json(*slots) : Json()},
                               {"totalTimingMs", total_ms},
                               {"peakTotalTimingMs", peak_total_ms},
                               {"peakCaptureTimingMs", peak_capture_ms},
                               {"peakTotalTimingAtUnixMs", peak_total_at_ms},
                               {"peakCaptureTimingAtUnixMs", peak_capture_at_ms},
                               {"peakCaptureEvidence", captures_json(peak_captures)},
                               {"captureEvidence", captures_json(captures)}});
    // Titles are text read from the screen, so they are given only on request. Without any the
    // loop doesn't run, and the event has no such member at all.
    if (with_unknown_titles)
        for (const OcrUnknownTitle& title : unknown_titles)
            event.member("unknownTitles").push(Json::object({{"slotIndex", title.slot}, {"text", title.text}}));
    return event;
}

// A single reading is its own peak, so the checked total goes into both fields. Fields that aren't
// named here keep their defaults, among them repeats at 1 and an empty code.
bool OcrTimeline::record_observation(const OcrObservationReport& report, std::uint64_t now_ms) {
    const auto total = valid_ms(report.total_ms);
    return record({.kind = report.has_recovered() ? "degraded_success" : "observation",
                   .stage = report.stage,
                   .first_ms = now_ms,
                   .last_ms = now_ms,
                   .panel_status = report.panel_status,
                   .used_detector = report.used_detector,
                   .recognised = report.recognised,
                   .way = report.way,
                   .slots = report.slots,
                   .total_ms = total,
                   .peak_total_ms = total,
                   .peak_capture_ms = slowest(report.captures),
                   .captures = report.captures,
                   .unknown_titles = report.unknown_titles},
                  observations_, last_observation_);
}

// Sets no total time, so a failure can't become the slowest observation. Its capture is timed,
// however, and may well become the slowest capture.
bool OcrTimeline::record_failure(const OcrFailureReport& report, std::uint64_t now_ms) {
    Event event{.kind = "failure",
                .stage = report.stage,
                .first_ms = now_ms,
                .last_ms = now_ms,
                .code = report.code,
                .transient = report.transient,
                .way = report.way};
    if (report.capture) event.captures.push_back(*report.capture);
    // Has to follow the push above, or the failed capture's time would be missed.
    event.peak_capture_ms = slowest(event.captures);
    return record(std::move(event), failures_, last_failure_);
}

// Takes the event by value because it is changed and moved on here. The caller chooses the counter
// and the "last" slot, while the recent list and the slowest events are shared by observations and
// failures.
bool OcrTimeline::record(Event event, std::uint64_t& count, std::optional<Event>& last) {
    ++count;
    if (event.peak_total_ms) event.peak_total_at_ms = event.last_ms;
    if (event.peak_capture_ms) {
        event.peak_capture_at_ms = event.last_ms;
        event.peak_captures = event.captures;
    }
    // Runs before the repeats are folded in, so the slowest event shows this one occurrence and
    // not a whole run. The stored total can be read without a check, since only an event that has
    // one gets in here; the same goes for the capture below.
    if (event.total_ms && (!slowest_observation_ || *slowest_observation_->total_ms < *event.total_ms))
        slowest_observation_ = event;
    if (event.peak_capture_ms && (!slowest_capture_ || *slowest_capture_->peak_capture_ms < *event.peak_capture_ms))
        slowest_capture_ = event;

    // Searches from the newest back and past other events, so two things that take turns, A, B, A,
    // B within five seconds, remain two entries.
    const auto same = std::ranges::find_if(recent_.rbegin(), recent_.rend(), [&](const Event& known) {
        return ms_since(known.last_ms, event.last_ms) <= repeats_within_ms && known.says_the_same(event);
    });
    // Has to be settled before the erase below, which leaves the iterator invalid.
    const bool is_news = same == recent_.rend();
    if (!is_news) {
        same->repeat(event);
        // The merged event takes the place of the new one and goes to the end of the list, which
        // thus stays in order of the last occurrence.
        event = std::move(*same);
        // A reverse iterator's base lies one element further on, so it is advanced by one first.
        // For the newest event that turns end() into the last element, the one to erase.
        recent_.erase(std::next(same).base());
    }
    // Copied before the move in the next line empties the event. After a repeat it is the merged
    // one, with its count and peaks.
    last = event;
    recent_.push_back(std::move(event));
    // One event is added in each call, so removing one is enough to keep the limit.
    if (recent_.size() > capacity) recent_.pop_front();
    return is_news;
}

// Replaces both values each time. An empty one isn't "keep the old" but "not known", and shows up
// like that in the snapshot.
void OcrTimeline::set_display_mode(std::optional<bool> exclusive_fullscreen, std::optional<std::uint8_t> window_mode) {
    exclusive_fullscreen_ = exclusive_fullscreen;
    window_mode_ = window_mode;
}

// The counters include every report, repeats too, and so may be far higher than the number of
// recent events. The choice about unknown titles holds for the four single events as well as for
// the list.
Json OcrTimeline::snapshot(bool with_unknown_titles) const {
    const auto described = [&](const std::optional<Event>& event) {
        return event ? event->to_json(with_unknown_titles) : Json();
    };
    Json recent = Json::array();
    for (const Event& event : recent_) recent.push(event.to_json(with_unknown_titles));
    return Json::object({{"schemaVersion", "mayhem_ocr_diagnostic_timeline_v2"},
                         {"diagnosticSessionId", diagnostic_session_id()},
                         {"observationCount", observations_},
                         {"failureCount", failures_},
                         {"exclusiveFullscreen", exclusive_fullscreen_},
                         {"windowMode", window_mode_},
                         {"slowestObservation", described(slowest_observation_)},
                         {"slowestCapture", described(slowest_capture_)},
                         {"lastObservation", described(last_observation_)},
                         {"lastFailure", described(last_failure_)},
                         {"recent", std::move(recent)}});
}

}
