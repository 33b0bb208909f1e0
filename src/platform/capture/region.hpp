#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "platform/capture/frame.hpp"
#include "platform/system/windows.hpp"

// What a capture of a window's region is asked for, and how it went.
namespace tarnivel {

enum class CaptureStatus : std::uint8_t {
    invalid_hwnd,
    window_minimized,
    client_rect_empty,
    internal_panic,
    own_picture_failed,
    capture_unavailable,
    capture_not_ready,
    capture_retry_cooldown,
    print_window_failed,
    visible_picture_failed,
    black_frame,
    fullscreen_or_protected_capture,
};
std::string_view capture_status_text(CaptureStatus status);  // its name, which callers log and compare
bool is_soft_status(CaptureStatus status);                   // it tells of the window or of a wait, not of a broken way

// The ways that a caller or the environment can prefer
enum class CaptureBackend : std::uint8_t { any, visible_picture_first, own_picture, visible_picture, print_window };
std::string_view capture_backend_text(CaptureBackend backend);
std::optional<CaptureBackend> parse_capture_backend(std::string_view text);

using ClientRegion = Bounds;  // in pixels from the corner of the window's content

// The window as it was measured
struct CaptureTarget {
    WindowId hwnd = 0;
    std::uint32_t pid = 0;  // 0 when the window doesn't say
    std::string hwnd_text;  // "0x1a2b"
    Bounds client;          // its content, on the screen
    Bounds window;          // with the frame around it
    bool minimized = false;
    bool fills_monitor = false;
    bool operator==(const CaptureTarget&) const = default;
};

struct CaptureAttempt {
    std::string_view backend;  // "wgc_window", "dda_roi", "bitblt_client_dc", "bitblt_screen_dc" or "print_window"
    double elapsed_ms = 0;
    std::optional<CaptureStatus> failure;  // nothing: it succeeded
};

struct CaptureReport {
    std::string_view requested_backend;
    std::vector<CaptureAttempt> attempts;  // in their order
    double validate_ms = 0, capture_ms = 0, total_ms = 0;
    std::optional<std::int64_t> frame_time_100ns;
    Json own_picture_session, own_picture_call;  // of the last attempt by "wgc_window"; null without one
};
std::optional<std::string_view> last_successful_backend(const CaptureReport& report);
bool used_fallback(const CaptureReport& report);  // something had failed before the attempt that succeeded

struct CaptureSuccess {
    BgrFrame frame;
    std::string_view backend_used;
    CaptureReport report;
};

struct CaptureFailure {
    CaptureStatus status = CaptureStatus::capture_unavailable;
    std::string message;
    std::optional<CaptureTarget> target;  // when it concerns the window
    CaptureReport report;
};

template <class T>
using Captured = std::expected<T, CaptureFailure>;

}
