/*
 * Carries out one named way of capturing a window's region and gives a BgrFrame or a
 * CaptureFailure. The window's own picture comes from the session; the visible ways go through
 * copy(), which takes the pixels, converts them and refuses black ones. The screen way looks at
 * the window before and after the copy, since screen pixels belong to whatever lies on top.
 */
#include "platform/capture/display_ways.hpp"
#include "platform/capture/capture_target.hpp"

namespace tarnivel {

namespace {

std::unexpected<CaptureFailure> refuse(CaptureStatus status, std::string message) {
    return std::unexpected(CaptureFailure{.status = status, .message = std::move(message)});
}

Captured<BgrFrame> copy(const Result<std::unique_ptr<PictureSource>>& source, const Bounds& part) {
    if (!source) return refuse(CaptureStatus::visible_picture_failed, source.error().text());
    const auto picture = (*source)->take(part);
    if (!picture) return refuse(CaptureStatus::visible_picture_failed, picture.error().text());
    // The picture is a view of the source's memory, so the pixels are copied out while the source
    // is still there.
    BgrFrame frame = frame_of(*picture);
    if (is_black_frame(frame)) return refuse(CaptureStatus::black_frame, "BitBlt returned a black frame");
    return frame;
}

// The screen shows the game only while the player is in it and it stays where it was measured.
bool is_seen_at_its_place(const CaptureTarget& target) {
    // Measures the window anew, so one that has since closed or been minimised also counts as not
    // seen.
    const auto now = parse_window_handle(target.hwnd_text);
    return now && active_window() == target.hwnd && now->client == target.client;
}

Captured<BgrFrame> capture_from_screen(const CaptureTarget& target, const ClientRegion& region) {
    const auto not_seen = [] {
        return refuse(CaptureStatus::capture_not_ready, "screen ROI target is not the current visible foreground game");
    };
    if (!is_seen_at_its_place(target)) return not_seen();
    // The region counts from the corner of the window's content: with the content at x 100, a
    // region at x 20 is read from 120.
    auto frame = copy(pictures_of_screen(),
                      {target.client.x + region.x, target.client.y + region.y, region.width, region.height});
    // The window may have moved or lost the foreground during the copy, and the pixels could then
    // show something else. A failed copy keeps its own reason.
    if (frame && !is_seen_at_its_place(target)) return not_seen();
    return frame;
}

}

bool DisplayWays::has_own_pictures() {
    static const bool known = tarnivel::has_own_pictures();  // a display doesn't learn it
    return known;
}

// What lies over a window hides it where no compositor keeps its content: then the display must.
Captured<BgrFrame> DisplayWays::capture_client(const CaptureTarget& target, const ClientRegion& region) {
    if (!is_composited() && has_own_pictures()) {
        // The caller's report gets nothing of what the session notes on this detour. If the
        // session fails, the visible picture is still tried.
        CaptureReport unused;
        if (auto frame = session_.capture(target, region, unused)) return frame;
    }
    return copy(visible_pictures_of(target.hwnd), region);
}

Captured<BgrFrame> DisplayWays::capture(std::string_view way, const CaptureTarget& target, const ClientRegion& region,
                                        CaptureReport& report) {
    if (way == ways::own_picture) return session_.capture(target, region, report);
    if (way == ways::visible_picture) return capture_client(target, region);
    if (way == ways::part_of_screen) return capture_from_screen(target, region);
    return refuse(CaptureStatus::print_window_failed, "PrintWindow returned false");  // nobody can ask a window for it
}

}
