/*
 * Turns statuses and backends into the texts that callers see, reads backend names back, and draws
 * conclusions from a report's attempts. Both tables depend on their order: one is indexed by the
 * enum's value, the other is searched from the front.
 */
#include "platform/capture/region.hpp"
#include <algorithm>
#include <array>
#include "base/core/text.hpp"

namespace tarnivel {

std::string_view capture_status_text(CaptureStatus status) {
    // The order must match `CaptureStatus`, and a new status needs its place in both:
    // `own_picture_failed` has the value 4 and so reads "wgc_failed".
    static constexpr std::array<std::string_view, 12> texts = {
        "invalid_hwnd",        "window_minimized",    "client_rect_empty", "internal_panic",
        "wgc_failed",          "capture_unavailable", "capture_not_ready", "capture_retry_cooldown",
        "print_window_failed", "bitblt_failed",       "black_frame",       "fullscreen_or_protected_capture"};
    return texts[static_cast<std::size_t>(status)];
}

bool is_soft_status(CaptureStatus status) {
    using enum CaptureStatus;
    // `RetryCooldown::end` clears its count of hard failures on these instead of adding to it.
    return status == invalid_hwnd || status == window_minimized || status == client_rect_empty ||
           status == capture_not_ready || status == capture_retry_cooldown;
}

namespace {
struct BackendName {
    std::string_view text;
    CaptureBackend backend;
};
// The first of each is the one that it is called by.
constexpr BackendName backend_names[] = {
    {"auto", CaptureBackend::any},
    {"bitblt_first", CaptureBackend::visible_picture_first},
    {"gdi_first", CaptureBackend::visible_picture_first},
    {"safe_auto", CaptureBackend::visible_picture_first},
    {"wgc_window", CaptureBackend::own_picture},
    {"wgc", CaptureBackend::own_picture},
    {"bitblt_client_dc", CaptureBackend::visible_picture},
    {"gdi", CaptureBackend::visible_picture},
    {"bitblt", CaptureBackend::visible_picture},
    {"print_window", CaptureBackend::print_window},
    {"printwindow", CaptureBackend::print_window},
};
}

std::string_view capture_backend_text(CaptureBackend backend) {
    // The result of the search is used unchecked, so each enumerator needs a row in the table.
    // `own_picture` gives "wgc_window", its first row.
    return std::ranges::find(backend_names, backend, &BackendName::backend)->text;
}

std::optional<CaptureBackend> parse_capture_backend(std::string_view text) {
    // Case and surrounding blanks don't matter: " WGC " gives `own_picture`. An unknown name gives
    // nothing.
    const auto* name = std::ranges::find(backend_names, ascii_lower(trim(text)), &BackendName::text);
    if (name == std::end(backend_names)) return {};
    return name->backend;
}

namespace {
bool has_failed(const CaptureAttempt& attempt) { return attempt.failure.has_value(); }
auto last_success(const CaptureReport& report) {
    // Searches from the newest attempt backwards; `rend()` means that none succeeded.
    return std::find_if_not(report.attempts.rbegin(), report.attempts.rend(), has_failed);
}
}

std::optional<std::string_view> last_successful_backend(const CaptureReport& report) {
    const auto last = last_success(report);
    if (last == report.attempts.rend()) return {};
    return last->backend;
}

bool used_fallback(const CaptureReport& report) {
    // Goes on backwards from the last success to the first attempt. Without a success the range is
    // empty and the answer is false.
    return std::any_of(last_success(report), report.attempts.rend(), has_failed);
}

}
