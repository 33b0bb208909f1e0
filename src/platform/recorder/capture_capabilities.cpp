#include "platform/recorder/capture_capabilities.hpp"
#include <algorithm>
#include "platform/capture/picture_source.hpp"

namespace tarnivel::recorder {

CaptureCapabilities probe_capture_capabilities(bool desktop_duplication_wanted) {
    const auto& encoders = usable_video_encoders();
    return {.has_encoder = !encoders.empty(),
            .has_hardware_encoder = std::ranges::any_of(encoders, is_hardware_encoder),
            .wgc_supported = pictures_of_screen().has_value(),
            .borderless_allowed = has_own_pictures(),
            .desktop_duplication_wanted = desktop_duplication_wanted,
            .process_loopback_supported = is_process_loopback_supported()};
}

std::vector<CaptureRouteMode> plan_capture_routes(const CaptureCapabilities& capabilities) {
    std::vector<CaptureRouteMode> routes;
    if (!capabilities.wgc_supported) return routes;
    if (capabilities.borderless_allowed) routes.push_back(CaptureRouteMode::wgc_window_borderless);
    if (capabilities.desktop_duplication_wanted) routes.push_back(CaptureRouteMode::dda_client_roi);
    routes.push_back(CaptureRouteMode::wgc_window_compat);
    return routes;
}

}
