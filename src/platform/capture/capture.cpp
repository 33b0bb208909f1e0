#include "platform/capture/capture.hpp"
#include "base/core/missing.hpp"

namespace tarnivel {

namespace {
std::unexpected<CaptureFailure> not_built() {
    return std::unexpected(CaptureFailure{.message = Error(missing<"capture: regions of windows">().error()).text()});
}
}

Captured<CaptureSuccess> capture_window_region(std::string_view, const std::optional<ClientRegion>&, std::string_view) {
    return not_built();
}

Captured<BgrFrame> capture_window_frame(std::string_view, const std::optional<ClientRegion>&) { return not_built(); }

Captured<CaptureTarget> parse_window_handle(std::string_view) { return not_built(); }

void reset_region_capture_state() { missing<"capture: regions of windows">(); }

}
