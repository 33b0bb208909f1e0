#pragma once
#include "base/core/clock.hpp"
#include "base/core/result.hpp"
#include "services/companion/display_catalog.hpp"
#include "services/companion/second_window_capture.hpp"

namespace tarnivel::companion {

// What is to be seen: a display by its name, or a window. Its handle may be given to another program's window once it
// has gone, so the process that had it belongs to it.
struct ScreenTarget {
    enum class Kind : std::uint8_t { primary_display, native_display, window } kind = Kind::primary_display;
    std::string name = {};  // the display's, or the window's handle
    std::uint32_t process_id = 0;
    bool operator==(const ScreenTarget&) const = default;

    bool is_window() const { return kind == Kind::window; }
};

// Takes pictures of the user's screen: the machine's, or what a test says. From any thread; it takes a while.
class ScreenCamera {
public:
    virtual ~ScreenCamera() = default;

    // Fails with "no_window_selected", "invalid_hwnd", "window_minimized", "client_rect_empty", "empty_roi",
    // "native_display_source_missing", "empty_frame", "black_frame", "jpeg_encode_failed:" and why, or another code.
    // Never shows our own windows alone.
    virtual Result<JpegPicture> take(const ScreenTarget& target, const SecondWindowCapture::Region& region,
                                     int jpeg_quality, Clock& clock) const;

    virtual std::uint32_t process_of(std::string_view window_handle) const;               // 0: no such window
    virtual Result<std::string> icon_of(std::string_view window_handle, int size) const;  // PNG
};

}
