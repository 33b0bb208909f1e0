#include "platform/capture/capture_diagnostics.hpp"
#include <array>

namespace tarnivel {

std::string_view capture_route_text(CaptureRoute route) {
    static constexpr std::array<std::string_view, 4> texts = {"wgc_borderless", "dda_roi", "gdi_roi", "unavailable"};
    return texts[static_cast<std::size_t>(route)];
}

// What this system doesn't have is null, or was never done.
Json CaptureDiagnostics::to_json() const {
    return Json::object({{"windowsVersion", nullptr},
                         {"isBorderRequiredPresent", has_own_pictures},
                         {"minUpdateIntervalPresent", has_own_pictures},
                         {"borderlessAccess", has_own_pictures ? "allowed" : "unavailable"},
                         {"borderSetterResult", nullptr},
                         {"borderSetterHresult", nullptr},
                         {"intervalSetterResult", nullptr},
                         {"intervalSetterHresult", nullptr},
                         {"captureRoute", route ? Json(capture_route_text(*route)) : Json()},
                         {"routeReason", route ? Json(route_reason) : Json()},
                         {"ddaCreateCount", 0},
                         {"ddaRebuildCount", 0},
                         {"ddaLastHresult", nullptr},
                         {"overlayExclusionResult", nullptr},
                         {"overlayExclusionHresult", nullptr},
                         {"adapterDescription", nullptr}});
}

}
