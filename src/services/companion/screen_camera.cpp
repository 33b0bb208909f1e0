/*
 * Turns a target into a JPEG: a window by way of its handle and a part of its client area, a
 * display by its bounds. Each step that fails ends the attempt with a short code, which
 * screen_loss.cpp sorts into reasons. The camera keeps nothing between calls, so handles and
 * displays are looked up anew for every picture. Process and icon lookups use the same handle
 * parsing, but put up with windows that can't be captured at the moment.
 */
#include "services/companion/screen_camera.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "platform/capture/capture.hpp"
#include "platform/capture/jpeg.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/system/window_icon.hpp"
#include "services/companion/surfaces.hpp"

namespace tarnivel::companion {

namespace {

template <class T>
Result<T> by_status(Captured<T> captured) {
    if (!captured) return fail(std::string(capture_status_text(captured.error().status)));
    return std::move(*captured);
}

// Fractions of the client area become pixels counted from its own corner. In a client area of 1000
// by 500, x 0.25, y 0.5, width 0.5 and height 0.5 give a part of 500 by 250 at (250, 250). What
// lies outside is cut off, and if nothing is left there is no picture.
Result<Bounds> part_of(const Bounds& content, const SecondWindowCapture::Region& region) {
    const auto length = [](float part, int whole) { return static_cast<int>(rounded_i64(double{part} * whole)); };
    const Bounds part{length(region.x, content.width), length(region.y, content.height),
                      length(region.width, content.width), length(region.height, content.height)};
    const Bounds seen = common_part(part, {0, 0, content.width, content.height});
    if (seen == Bounds{}) return fail("empty_roi");
    return seen;
}

// Straight from the window: what other captures keep between their pictures is the game's. Without a compositor's help
// there is no picture, for on the screen other windows lie over this one.
Result<BgrFrame> frame_of_window(const ScreenTarget& target, const SecondWindowCapture::Region& region) {
    if (trim(target.name).empty()) return fail("no_window_selected");
    const CaptureTarget window = TRY(by_status(parse_window_handle(target.name)));
    // Checked before the capture and again after it, since the handle alone doesn't prove whose
    // window was in the picture. Our own windows are refused here.
    if (window.pid != target.process_id || window.pid == own_process_id()) return fail("invalid_hwnd");
    const Bounds part = TRY(part_of(window.client, clamp_unit_roi(region)));
    const auto pictures = own_pictures_of(window.hwnd);
    const auto picture = pictures ? (*pictures)->take(part) : std::unexpected(pictures.error());
    if (!picture) return fail("capture_window_failed");
    BgrFrame frame = frame_of(*picture);
    // Another program's may have taken its place meanwhile.
    const auto now = find_window(window.hwnd);
    if (!now || now->pid != target.process_id) return fail("invalid_hwnd");
    return frame;
}

Result<BgrFrame> frame_of_display(const ScreenTarget& target) {
    if (target.kind == ScreenTarget::Kind::primary_display) return by_status(capture_primary_display());
    const auto display = find_display(target.name);
    if (!display) return fail("native_display_source_missing");
    return by_status(capture_display(display->bounds));
}

}

// The region counts for windows only; a display is taken whole. An empty frame is told apart
// before the test for black, so the two keep separate codes.
Result<JpegPicture> ScreenCamera::take(const ScreenTarget& target, const SecondWindowCapture::Region& region,
                                       int jpeg_quality, Clock& clock) const {
    // Where the companion is switched off, nobody follows whether the desktop is locked.
    if (!companion_native_window_switch()) return fail("companion_disabled");
    const BgrFrame frame = TRY(target.is_window() ? frame_of_window(target, region) : frame_of_display(target));
    if (frame.pixels.empty()) return fail("empty_frame");
    if (is_black_frame(frame)) return fail("black_frame");
    auto jpeg = encode_jpeg(frame, jpeg_quality);
    if (!jpeg) return fail("jpeg_encode_failed:" + jpeg.error().text());
    // The time is read after encoding, so it is slightly later than the moment the picture shows.
    return JpegPicture{clock.unix_ms_u64(), frame.width, frame.height,
                       std::make_shared<const std::string>(*std::move(jpeg))};
}

std::uint32_t ScreenCamera::process_of(std::string_view window_handle) const {
    const auto window = parse_window_handle(window_handle);
    if (window) return window->pid;
    return window.error().target ? window.error().target->pid : 0;  // a minimised one is still there
}

Result<std::string> ScreenCamera::icon_of(std::string_view window_handle, int size) const {
    const auto window = parse_window_handle(window_handle);
    // A failed parse may still carry the window it found, and that is enough for an icon.
    const auto target = window ? std::optional(*window) : window.error().target;
    if (!target) return fail("application_icon_source_unavailable");
    return window_icon(target->hwnd, size);
}

}
