/*
 * Records what reading text from the screen has seen or failed at, and logs what is new. Each
 * report goes to the timeline first; if that does not accept it as news, the limiter just counts
 * it as suppressed. News still needs the limiter's consent before a line is written, and that line
 * carries the number suppressed since the last one.
 */
#include "services/diagnostics/text_reading.hpp"
#include <algorithm>
#include "base/core/log.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr log::Target target{"tarnivel_ocr_diagnostic"};

// The three fields that tell how the text was read. Both kinds of report include them, so a change
// of engine or capture makes a different fingerprint.
std::string fingerprint_of(const OcrWay& way) {
    return fmt::format("{}|{}|{}", way.configured_engine, way.capture_preference, way.capture_backend);
}

}

void TextReading::record_mayhem_ocr_observation(const OcrObservationReport& report, std::uint64_t now_ms) {
    const bool recovered = report.has_recovered();
    // A hidden panel decides before the count does. Two recognised texts or more are
    // "visible_ready".
    const std::string_view state = report.panel_status == "hidden" ? "hidden"
                                   : report.recognised == 0        ? "visible_empty"
                                   : report.recognised == 1        ? "visible_partial"
                                                                   : "visible_ready";
    // The state stands in for the exact count: going from two to three recognised texts leaves the
    // fingerprint as it was, going from one to two changes it.
    const std::string fingerprint = fmt::format("{}|{}|{}|{}|{}|{}", report.stage, report.panel_status, state,
                                                fingerprint_of(report.way), report.used_detector, recovered);
    if (!timeline.record_observation(report, now_ms))
        return log_limiter.count_mayhem_log_suppression("observation", fingerprint, now_ms);
    // Observations and failures are passed under names of their own, with the same fingerprint as
    // when they are counted as suppressed.
    const auto decision = log_limiter.admit_mayhem_diagnostic_log("observation", fingerprint, now_ms);
    if (!decision.accepted()) return;

    // Adds up the failed attempts of all captures, which can be more than zero even when the
    // reading succeeded in the end.
    std::ptrdiff_t failed = 0;
    for (const OcrCaptureEvidence& each : report.captures)
        failed += std::ranges::count_if(each.report.attempts, [](const auto& attempt) { return !!attempt.failure; });
    // A recovery is a warning although it worked, because the first way had failed.
    log::write(recovered ? log::Level::warn : log::Level::info, target,
               recovered ? "dodoze RUR capture recovered through fallback" : "dodoze RUR diagnostic state changed",
               {{"stage", report.stage},
                {"panel_status", report.panel_status},
                {"recognition_state", state},
                {"recognized_count", report.recognised},
                {"configured_engine", report.way.configured_engine},
                {"capture_backend", report.way.capture_backend},
                {"capture_preference", report.way.capture_preference},
                {"detector_fallback_used", report.used_detector},
                {"operation_count", report.captures.size()},
                {"failed_attempt_count", failed},
                {"suppressed_since_last", decision.suppressed}});
}

void TextReading::record_mayhem_ocr_failure(const OcrFailureReport& report, std::uint64_t now_ms) {
    // The code and whether the failure is transient are part of the fingerprint, so the same code
    // with the other flag counts as a different failure.
    const std::string fingerprint =
        fmt::format("{}|{}|{}|{}", report.stage, report.code, report.transient, fingerprint_of(report.way));
    if (!timeline.record_failure(report, now_ms))
        return log_limiter.count_mayhem_log_suppression("failure", fingerprint, now_ms);
    const auto decision = log_limiter.admit_mayhem_diagnostic_log("failure", fingerprint, now_ms);
    if (!decision.accepted()) return;
    // A transient failure is logged as information, a lasting one as a warning. Without a capture
    // the number of attempts is null and not 0.
    log::write(report.transient ? log::Level::info : log::Level::warn, target, "dodoze RUR diagnostic failure",
               {{"stage", report.stage},
                {"code", report.code},
                {"transient", report.transient},
                {"capture_backend", report.way.capture_backend},
                {"capture_preference", report.way.capture_preference},
                {"attempt_count", report.capture ? Json(report.capture->report.attempts.size()) : Json()},
                {"suppressed_since_last", decision.suppressed}});
}

// Adds the limiter's own state to that of the timeline, so a reader can see how much the log left
// out.
Json TextReading::snapshot(bool with_unknown_titles) const {
    Json state = timeline.snapshot(with_unknown_titles);
    state.set("releaseLogLimiter", log_limiter.snapshot());
    return state;
}

}
