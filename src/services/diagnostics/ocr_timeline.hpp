#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "platform/capture/region.hpp"
#include "services/diagnostics/report_limits.hpp"

// How the reading of offered augments goes: what it saw, what failed and what it cost.
namespace tarnivel::diagnostics {

// One capture for it
struct OcrCaptureEvidence {
    std::string_view operation, backend_preference;
    CaptureReport report;
    std::optional<CaptureTarget> target;  // the window as it was measured
};

struct OcrSlotDiagnostics {  // masks have a bit for each card
    bool panel_gate_passed = false;
    std::uint8_t fixed_text_mask = 0, fixed_matched_mask = 0, fixed_inference_error_mask = 0;
    bool detector_attempted = false;
    std::uint8_t detector_rescued_mask = 0, visual_hold_mask = 0, unknown_nearest_mask = 0, cursor_over_slot_mask = 0;
    std::uint64_t catalog_active_count = 0;
    bool operator==(const OcrSlotDiagnostics&) const = default;
};

struct OcrUnknownTitle {
    std::uint64_t slot = 0;
    std::string text;
};

struct OcrWay {  // how the game was looked at; what isn't known is empty
    std::string_view configured_engine, capture_preference, capture_backend;
    bool operator==(const OcrWay&) const = default;
};

struct OcrObservationReport {
    std::string_view stage, panel_status;
    OcrWay way;
    std::optional<double> total_ms;
    std::uint64_t recognised = 0;
    bool used_detector = false;
    std::optional<OcrSlotDiagnostics> slots;
    std::vector<OcrCaptureEvidence> captures;
    std::vector<OcrUnknownTitle> unknown_titles;

    bool has_recovered() const;  // one of the captures worked only in another way than the first
};

struct OcrFailureReport {
    std::string_view stage, code;
    bool transient = false;
    OcrWay way;
    std::optional<OcrCaptureEvidence> capture;
};

class OcrTimeline {
public:
    // True when this is news: what repeats within five seconds is counted with what it repeats.
    bool record_observation(const OcrObservationReport& report, std::uint64_t now_ms);
    bool record_failure(const OcrFailureReport& report, std::uint64_t now_ms);
    void set_display_mode(std::optional<bool> exclusive_fullscreen, std::optional<std::uint8_t> window_mode);

    Json snapshot(bool with_unknown_titles = false) const;

private:
    struct Event {
        std::string_view kind, stage;
        std::uint64_t first_ms = 0, last_ms = 0, repeats = 1;
        std::optional<std::string_view> code, panel_status;
        std::optional<bool> transient, used_detector;
        std::optional<std::uint64_t> recognised;
        OcrWay way;
        std::optional<OcrSlotDiagnostics> slots;
        std::optional<double> total_ms, peak_total_ms, peak_capture_ms;
        std::optional<std::uint64_t> peak_total_at_ms, peak_capture_at_ms;
        std::vector<OcrCaptureEvidence> peak_captures, captures;
        std::vector<OcrUnknownTitle> unknown_titles;

        bool says_the_same(const Event& other) const;
        void repeat(const Event& latest);
        Json to_json(bool with_unknown_titles) const;
    };
    bool record(Event event, std::uint64_t& count, std::optional<Event>& last);

    std::deque<Event> recent_;
    std::optional<Event> slowest_observation_, slowest_capture_, last_observation_, last_failure_;
    std::uint64_t observations_ = 0, failures_ = 0;
    std::optional<bool> exclusive_fullscreen_;
    std::optional<std::uint8_t> window_mode_;
};

}
