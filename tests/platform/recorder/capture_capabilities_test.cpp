/*
 * Checks which ways of capturing are planned for given abilities of the system, in the order they
 * are to be tried, and that a software encoder is on offer.
 */
#include "platform/recorder/capture_capabilities.hpp"
#include <gmock/gmock.h>
#include "platform/recorder/recorder_program.hpp"

namespace tarnivel::recorder {
namespace {

TEST(CaptureCapabilities, DecideTheOrderOfRoutes) {
    using enum CaptureRouteMode;
    struct Case {
        bool windows, own_pictures, duplication;
        std::vector<CaptureRouteMode> routes;
    };
    // These braces name the enumerators; in the loop the same names are the flags of the case.
    // Unless windows can be seen there is no route at all, even if part of the screen is wanted.
    const Case cases[] = {
        {true, true, true, {own_pictures, part_of_screen, visible_pictures}},
        {true, true, false, {own_pictures, visible_pictures}},
        {true, false, false, {visible_pictures}},
        {false, false, true, {}},
    };
    for (const auto& [windows, own_pictures, duplication, routes] : cases)
        EXPECT_EQ(
            plan_capture_routes(
                {.can_see_windows = windows, .has_own_pictures = own_pictures, .part_of_screen_wanted = duplication}),
            routes);
}

TEST(CaptureCapabilities, EncodersAreWhatTheRecorderCanUse) {
    EXPECT_THAT(usable_video_encoders(), testing::Contains(video_encoders::x264));
}

}
}
