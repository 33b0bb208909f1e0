#pragma once
#include "services/telemetry/calibration/capture_meta.hpp"

namespace tarnivel::telemetry {

// How an attempt to send a capture ended, as the page tells it
struct UploadResult {
    std::string request_id;
    Json receipt;                              // null without one
    std::optional<std::uint64_t> http_status;  // nothing when there was no answer
};

// Fails, and changes nothing, for a receipt that isn't for this package.
Result<> note_upload_result(CaptureUpload& upload, const UploadResult& result, std::uint64_t now_ms);

bool is_calibration_report_id(std::string_view text);
std::uint64_t upload_retry_delay_ms(std::uint32_t attempts, std::optional<std::uint64_t> http_status);

}
