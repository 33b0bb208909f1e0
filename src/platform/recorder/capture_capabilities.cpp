#include "platform/recorder/capture_capabilities.hpp"
#include <algorithm>
#include "platform/capture/picture_source.hpp"
#include "platform/recorder/recorder_program.hpp"

namespace tarnivel::recorder {

CaptureCapabilities probe_capture_capabilities(bool part_of_screen_wanted) {
    const auto encoders = usable_video_encoders();
    return {.has_encoder = !encoders.empty(),
            .has_hardware_encoder = std::ranges::any_of(encoders, is_hardware_encoder),
            .can_see_windows = pictures_of_screen().has_value(),
            .has_own_pictures = has_own_pictures(),
            .part_of_screen_wanted = part_of_screen_wanted,
            .game_sound_alone = can_record_game_sound_alone()};
}

std::vector<CaptureRouteMode> plan_capture_routes(const CaptureCapabilities& capabilities) {
    std::vector<CaptureRouteMode> routes;
    if (!capabilities.can_see_windows) return routes;
    if (capabilities.has_own_pictures) routes.push_back(CaptureRouteMode::own_pictures);
    if (capabilities.part_of_screen_wanted) routes.push_back(CaptureRouteMode::part_of_screen);
    routes.push_back(CaptureRouteMode::visible_pictures);
    return routes;
}

}
