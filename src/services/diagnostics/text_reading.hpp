#pragma once
#include "services/diagnostics/ocr_timeline.hpp"
#include "services/diagnostics/report_limits.hpp"

namespace tarnivel::diagnostics {

// An area of the bridge's state. What is news is also logged.
struct TextReading {
    OcrTimeline timeline;
    MayhemDiagnosticLogLimiter log_limiter;

    void record_mayhem_ocr_observation(const OcrObservationReport& report, std::uint64_t now_ms);
    void record_mayhem_ocr_failure(const OcrFailureReport& report, std::uint64_t now_ms);
    Json snapshot(bool with_unknown_titles = false) const;
};

}
