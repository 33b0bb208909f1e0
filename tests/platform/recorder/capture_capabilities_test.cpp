#include "platform/recorder/capture_capabilities.hpp"
#include <gtest/gtest.h>

namespace tarnivel::recorder {
namespace {

TEST(CaptureCapabilities, DecideTheOrderOfRoutes) {
    using enum CaptureRouteMode;
    struct Case {
        bool windows, own_pictures, duplication;
        std::vector<CaptureRouteMode> routes;
    };
    const Case cases[] = {
        {true, true, true, {wgc_window_borderless, dda_client_roi, wgc_window_compat}},
        {true, true, false, {wgc_window_borderless, wgc_window_compat}},
        {true, false, false, {wgc_window_compat}},
        {false, false, true, {}},
    };
    for (const auto& [windows, own_pictures, duplication, routes] : cases)
        EXPECT_EQ(plan_capture_routes({.wgc_supported = windows,
                                       .borderless_allowed = own_pictures,
                                       .desktop_duplication_wanted = duplication}),
                  routes);
}

}
}
