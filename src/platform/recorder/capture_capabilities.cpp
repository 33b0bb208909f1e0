#include "platform/recorder/capture_capabilities.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recorder {

CaptureCapabilities probe_capture_capabilities(bool) {
    return missing<"recorder: what the machine offers", CaptureCapabilities>();
}

bool is_process_loopback_supported() { return missing<"recorder: what the machine offers", bool>(); }

std::vector<CaptureRouteMode> plan_capture_routes(const CaptureCapabilities& capabilities) {
    std::vector<CaptureRouteMode> routes;
    if (!capabilities.wgc_supported) return routes;
    if (capabilities.borderless_allowed) routes.push_back(CaptureRouteMode::wgc_window_borderless);
    if (capabilities.desktop_duplication_wanted) routes.push_back(CaptureRouteMode::dda_client_roi);
    routes.push_back(CaptureRouteMode::wgc_window_compat);
    return routes;
}

}
