#include "platform/capture/capture.hpp"
#include "platform/capture/display_ways.hpp"
#include "platform/capture/pointer_picture.hpp"
#include "platform/capture/region_capture.hpp"
#include "platform/system/monitors.hpp"

namespace tarnivel {

namespace {

// Sessions and cooldowns belong to the display, so the whole program shares them.
struct SharedCapture {
    Clock& clock = system_clock();
    DisplayWays ways{clock};
    RegionCapture regions{ways, clock};
    CaptureStatistics statistics{clock};
};
SharedCapture& shared() {
    static SharedCapture capture;
    return capture;
}

double ms_since(TimePoint start) {
    return std::chrono::duration<double, std::milli>(shared().clock.now() - start).count();
}

void draw_pointer(BgrFrame& screen, const Bounds& part) {
    const auto pointer = pointer_picture();
    if (!pointer) return;
    const Bounds seen = common_part(pointer->place, part);
    for (int y = seen.y; y < seen.y + seen.height; ++y)
        for (int x = seen.x; x < seen.x + seen.width; ++x) {
            const auto index = [](const Bounds& area, int column, int row) {
                return static_cast<std::size_t>(row - area.y) * static_cast<std::size_t>(area.width) +
                       static_cast<std::size_t>(column - area.x);
            };
            const std::uint32_t colour = pointer->pixels[index(pointer->place, x, y)], opacity = colour >> 24;
            std::uint8_t* const below = &screen.pixels[index(part, x, y) * 3];
            for (const int channel : {0, 1, 2})
                below[channel] =
                    static_cast<std::uint8_t>((colour >> (8 * channel) & 255) + below[channel] * (255 - opacity) / 255);
        }
}

std::unexpected<CaptureFailure> refuse(CaptureStatus status, std::string message) {
    return std::unexpected(CaptureFailure{.status = status, .message = std::move(message)});
}

Captured<CaptureSuccess> capture_region(TimePoint start, const Captured<CaptureTarget>& target,
                                        const std::optional<ClientRegion>& region, std::string_view backend) {
    const CaptureBackend wanted = resolve_capture_backend(backend);
    CaptureReport report{.requested_backend = capture_backend_text(wanted), .validate_ms = ms_since(start)};
    auto captured = target ? shared().regions.capture(*target, region, wanted, report)
                           : Captured<CaptureSuccess>(std::unexpected(target.error()));
    report.total_ms = ms_since(start);
    if (target) report.capture_ms = report.total_ms - report.validate_ms;
    shared().statistics.record(report);
    (captured ? captured->report : captured.error().report) = std::move(report);
    return captured;
}

}

Captured<CaptureSuccess> capture_window_region(std::string_view hwnd_text, const std::optional<ClientRegion>& region,
                                               std::string_view backend) {
    const TimePoint start = shared().clock.now();
    return capture_region(start, parse_window_handle(hwnd_text), region, backend);
}

Captured<CaptureSuccess> capture_window_region(const CaptureTarget& target, const ClientRegion& region,
                                               std::string_view backend) {
    return capture_region(shared().clock.now(), target, region, backend);
}

Captured<BgrFrame> capture_window_frame(std::string_view hwnd_text, const std::optional<ClientRegion>& region) {
    auto captured = capture_window_region(hwnd_text, region);
    if (!captured) return std::unexpected(std::move(captured).error());
    return std::move(captured->frame);
}

Captured<BgrFrame> capture_display(const Bounds& part) {
    if (part.width <= 0 || part.height <= 0)
        return refuse(CaptureStatus::client_rect_empty, "display bounds are empty");
    const auto screen = pictures_of_screen();
    if (!screen) return refuse(CaptureStatus::visible_picture_failed, screen.error().text());
    const auto picture = (*screen)->take(part);
    if (!picture) return refuse(CaptureStatus::visible_picture_failed, picture.error().text());
    BgrFrame frame = frame_of(*picture);
    draw_pointer(frame, part);
    if (is_black_frame(frame)) return refuse(CaptureStatus::black_frame, "display capture returned a black frame");
    return frame;
}

Captured<BgrFrame> capture_primary_display() {
    const auto monitors = list_monitors();
    if (!monitors) return refuse(CaptureStatus::visible_picture_failed, monitors.error().text());
    return capture_display(monitors->front().bounds);
}

void reset_region_capture_state() {
    shared().regions.reset();
    shared().ways.session().reset();
}

void set_capture_context_identity(std::uint64_t identity) {
    if (shared().ways.session().set_identity(identity)) shared().regions.reset();
}

CaptureDiagnostics capture_diagnostics_snapshot() {
    CaptureDiagnostics known = shared().regions.diagnostics();
    known.has_own_pictures = shared().ways.has_own_pictures();
    return known;
}

CaptureStatistics& capture_statistics() { return shared().statistics; }

}
