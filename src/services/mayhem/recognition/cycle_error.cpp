/*
 * Sorts failure reasons into stage, code and whether they pass by themselves. A reason is looked
 * up as a whole in a fixed table, then by its prefix, and what remains becomes a general cycle
 * failure. Capture failures skip the table and are built from their status.
 */
#include "services/mayhem/recognition/cycle_error.hpp"
#include <algorithm>
#include <iterator>

namespace tarnivel::mayhem {

namespace {

// The fields are views, here of literals, so a result made from them outlives the reason that was
// passed in.
struct Known {
    std::string_view reason, stage, code;
    bool transient;
};
constexpr Known known_reasons[] = {
    {"worker_panicked", "worker", "worker_panicked", false},
    {"worker_cancelled", "worker", "worker_cancelled", true},
    {"target_window_empty", "target_window", "target_window_empty", true},
    {"target_window_mismatch", "target_window", "target_window_mismatch", true},
    {"target_window_minimized", "target_window", "target_window_minimized", true},
    {"captured frame is empty", "capture", "captured_frame_empty", true},
    {"no augment slots computed", "layout", "augment_slots_empty", true},
    {"recognizer not loaded", "recognizer", "runtime_not_loaded", false},
    {"recognizer_inference_failed", "recognizer", "inference_failed", false},
    {"recognizer_model_load_failed", "recognizer", "model_load_failed", false},
    {"detector_inference_failed", "detector", "inference_failed", true},
    {"detector_model_load_failed", "detector", "model_load_failed", false},
    {"refresh_generation_changed", "publish", "refresh_generation_changed", true},
    {"runtime_generation_changed", "publish", "runtime_generation_changed", true},
};

}

OcrCycleError classify_cycle_error(std::string_view reason) {
    // The table goes before the prefix: "detector_model_load_failed" is lasting, yet the prefix
    // alone would call it transient.
    const auto found = std::ranges::find(known_reasons, reason, &Known::reason);
    if (found != std::end(known_reasons)) return {found->stage, found->code, found->transient, {}};
    if (reason.starts_with("detector_")) return {"detector", "detector_failed", true, {}};
    // A reason missing from the table thus counts as transient.
    return {"cycle", "cycle_failed", true, {}};
}

// The stage is kept as a view, so its text must outlive the error.
OcrCycleError capture_failure_error(CaptureStatus status, std::string_view stage) {
    return {stage, capture_status_text(status), is_soft_status(status), status};
}

}
