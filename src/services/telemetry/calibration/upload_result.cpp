/*
 * Turns the outcome of one attempt to send a capture into the next state of its record. A receipt
 * that matches the package makes it uploaded; without one, the HTTP status decides between blocked
 * and retry, and the number of attempts sets how long to wait.
 */
#include "services/telemetry/calibration/upload_result.hpp"
#include <algorithm>
#include <limits>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::telemetry {

namespace {

bool is_receipt_for(const Json& receipt, const CaptureUpload& upload) {
    constexpr int promised_days = 30;
    // While the upload has no report_id, a well-formed one is accepted; once it has one, the
    // receipt must name the same.
    const std::string_view report_id = text_of(receipt["report_id"]);
    return is_calibration_report_id(report_id) && receipt["status"].as_text() == "success" &&
           receipt["package_attached"].as_bool() == true && receipt["package_sha256"].as_text() == upload.sha256 &&
           receipt["package_size_bytes"].as_u64() == upload.size &&
           receipt["retention_days"].as_i64() == promised_days &&
           upload.report_id.value_or(std::string(report_id)) == report_id;
}

// The service will never take it.
bool blocks_for_good(std::optional<std::uint64_t> http_status) {
    constexpr std::uint64_t blocking[] = {400, 409, 413, 422};
    return http_status && std::ranges::find(blocking, *http_status) != std::end(blocking);
}

}

bool is_calibration_report_id(std::string_view text) {
    return text.starts_with("SC-") && is_lower_hex(text.substr(3), 24);
}

std::uint64_t upload_retry_delay_ms(std::uint32_t attempts, std::optional<std::uint64_t> http_status) {
    constexpr std::uint64_t day_ms = 86'400'000, minute_ms = 60'000, longest_ms = 3'600'000;
    if (http_status == 429) return day_ms;
    // Four attempts give 3 doublings, so 8 minutes; from the seventh on, 64 minutes are cut to the
    // hour. Zero is handled apart because the unsigned subtraction would wrap.
    const std::uint32_t doublings = std::min(attempts == 0 ? 0 : attempts - 1, 6u);
    return std::min(minute_ms << doublings, longest_ms);
}

Result<> note_upload_result(CaptureUpload& upload, const UploadResult& result, std::uint64_t now_ms) {
    if (!result.receipt.is_null()) {
        if (!is_receipt_for(result.receipt, upload)) return fail("receipt refused");
        upload.status = "uploaded";
        upload.report_id = text_of(result.receipt["report_id"]);
        return {};
    }
    // A failure told after the success doesn't undo it.
    if (upload.status == "uploaded") return {};
    upload.status = blocks_for_good(result.http_status) ? "blocked" : "retry";
    upload.next_retry_at_ms = now_ms + upload_retry_delay_ms(upload.attempts, result.http_status);
    return {};
}

}
