#pragma once
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include "services/telemetry/calibration/capture_folder.hpp"
#include "services/telemetry/calibration/sample_gate.hpp"
#include "services/telemetry/calibration/upload_result.hpp"

namespace tarnivel::telemetry {

// One second of a match
struct CalibrationFrame {
    std::shared_ptr<const Json> snapshot;  // the game's own data
    Json seen;                             // by the sidecar; null without a fresh frame
    std::string role;                      // the player's
    std::uint64_t at_ms = 0;
};

// Writes what belongs into captures. One thread has it; nobody else writes there.
class CaptureRecorder {
public:
    // Begins the capture with its first frame. Lost rows never got here, and only count.
    Result<> record_frame(const CapturePlace& place, const CalibrationFrame& frame, std::uint64_t lost_rows);

    // These only add to what has been begun.
    Result<> record_decision(const CapturePlace& place, Json event, std::uint64_t at_ms);
    Result<> add_lost_rows(const CapturePlace& place, std::uint64_t rows);

    // False when it may not be kept, by the limits for pictures or because it isn't `current` any more.
    Result<bool> store_picture(const CapturePlace& place, MinimapSnapshot picture, std::uint64_t now_ms,
                               const std::function<bool()>& is_current);

    // Fails with "calibration_capture_not_found" or "calibration_storage_failed".
    Result<> record_upload_result(const CapturePlace& place, const UploadResult& result, std::uint64_t now_ms);

    // What tells of a capture is written each second, and reaches the disk for sure with its first frame and by this,
    // once no more comes for a while.
    void flush();
    bool is_flushed() const;

private:
    struct OpenCapture {
        CapturePlace place;
        CaptureMeta meta;
        SampleGate gate;
        std::set<std::string> seen_events;
        std::string last_seen_frame;
        bool is_flushed = true;
    };

    OpenCapture* find(const CapturePlace& place);  // none either once its folder is gone, or when it is closed
    Result<OpenCapture*> open(const CapturePlace& place, std::uint64_t at_ms, double game_time);
    static Result<> store_for_now(OpenCapture& capture);
    static Result<> append(OpenCapture& capture, std::string_view stream, const Json& value, std::uint64_t at_ms);
    static Result<> append_seen(OpenCapture& capture, const CalibrationFrame& frame);
    static Result<> append_events(OpenCapture& capture, const CalibrationFrame& frame);

    std::map<std::filesystem::path, OpenCapture> open_;  // by their folders
};

}
