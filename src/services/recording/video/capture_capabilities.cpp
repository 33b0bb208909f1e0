/*
 * Puts together one report on whether a given game window could be recorded now and by which
 * route. A probe of the machine, kept behind a lock and shared by all callers, gives the
 * capabilities; routes are planned from these, and the state of the window is looked up when one
 * is named. The remaining entries are derived from those three or are fixed texts. Naming a window
 * also has a second effect: it puts an age limit on the kept probe.
 */
#include "services/recording/video/capture_capabilities.hpp"
#include "base/core/async.hpp"
#include "platform/recorder/capture_capabilities.hpp"
#include "services/recording/video/target_window.hpp"

namespace tarnivel::recording {

namespace {

using recorder::CaptureCapabilities;
using recorder::CaptureRouteMode;

// Without a game nobody is about to record, and the display and the sound server are left in peace.
CaptureCapabilities recent_capabilities(bool has_game) {
    // Counts only while a game is named: an answer 29 s old is given again, one of 30 s is probed
    // anew. Without a game a good answer is reused whatever its age.
    constexpr Duration reused_for = 30s;
    struct Answer {
        TimePoint at;
        CaptureCapabilities capabilities;
    };
    // Empty until the first probe, so is_good has to test the optional before it looks inside.
    static Guarded<std::optional<Answer>> last;
    const auto answer = last.lock();  // whoever comes meanwhile waits for the same answer
    const TimePoint now = system_clock().now();
    const bool is_good = *answer && (*answer)->capabilities.can_see_windows;  // a missing screen may just have come
    // An answer that could see no windows is replaced at the very next call, with or without a
    // game.
    if (!is_good || (has_game && now - (*answer)->at >= reused_for))
        *answer = {now, recorder::probe_capture_capabilities(false)};
    // There is a value by now, since an empty one is not good and was just filled. The copy is
    // made before the lock is let go.
    return (*answer)->capabilities;
}

// Goes by the machine alone, whatever the window's state. The report's "selectedBackend" comes
// from the planned routes instead and stays "unselected" while nothing can start.
std::string_view preferred_backend(const CaptureCapabilities& machine) {
    return capture_backend_name(machine.has_own_pictures  ? CaptureRouteMode::own_pictures
                                : machine.can_see_windows ? CaptureRouteMode::part_of_screen
                                                          : CaptureRouteMode::visible_pictures);
}

// Only the presence of a hardware encoder is taken from the machine; the other entries are
// constant.
Json encoder_report(const CaptureCapabilities& machine) {
    return Json::object({{"codec", "h264"},
                         {"container", "fmp4"},
                         {"hardwareAccelerationRequested", true},
                         {"hardwareEncoderAvailable", machine.has_hardware_encoder},
                         {"hardwareOnly", false},
                         {"profile", "windows_media_foundation_h264_hardware_only_fmp4"},
                         {"softwareFallbackAllowed", true}});
}

// One flag answers for border, cursor and secondary windows together; the rest follows from
// whether windows can be seen at all.
Json window_capture_report(const CaptureCapabilities& machine) {
    const bool own = machine.has_own_pictures;
    return Json::object({{"available", machine.can_see_windows},
                         {"backend", "windows_graphics_capture_api"},
                         {"borderControlSupported", own},
                         {"borderlessAccessAllowed", own},
                         {"cursorControlSupported", own},
                         {"minUpdateIntervalSupported", machine.can_see_windows},
                         {"secondaryWindowsSupported", own}});
}

}

Json capture_capability_report(std::optional<std::string_view> window) {
    const CaptureCapabilities machine = recent_capabilities(window.has_value());
    const auto routes = plan_capture_routes(machine);
    // Having no window is turned into a failed lookup, so that the code below has a single case of
    // "no target", with an error text that can serve as the reason.
    const auto target = window ? resolve_target_window(*window) : fail("target_window_unavailable");
    const bool in_sight = target && target->visible && !target->minimized;
    const bool supported = machine.has_encoder && machine.can_see_windows;
    // Includes that there is a route, because routes.front() is read below only where can_start
    // holds.
    const bool can_start = supported && in_sight && !routes.empty();

    // The order sets which reason wins: what the machine lacks comes before what is wrong with the
    // window, and an empty value means that recording can start. A window that is found and not
    // minimized, but not visible, ends at "capture_backend_unavailable". The target's error may be
    // read only after the test that there is no target.
    const auto reason = [&]() -> Json {
        if (!machine.has_encoder) return "hardware_encoder_unavailable";
        if (!machine.can_see_windows) return "graphics_capture_api_unsupported";
        if (can_start) return {};
        if (!target) return target.error().text();
        return target->minimized ? "target_window_minimized" : "capture_backend_unavailable";
    };
    return Json::object({
        {"audio", Json::object({{"audioCodec", "aac"}, {"processLoopbackSupported", machine.game_sound_alone}})},
        {"canStart", can_start},
        {"degraded", can_start && routes.front() != CaptureRouteMode::own_pictures},
        {"desktopDuplication", Json::object({{"available", machine.can_see_windows},
                                             {"backend", capture_backend_name(CaptureRouteMode::part_of_screen)},
                                             {"foregroundPrivacyGate", true}})},
        {"encoder", encoder_report(machine)},
        {"gameCapture", Json::object({{"available", in_sight && machine.can_see_windows},
                                      {"backend", capture_backend_name(CaptureRouteMode::own_pictures)},
                                      {"targetMinimized", target && target->minimized},
                                      {"targetVisible", target && target->visible}})},
        {"graphicsCaptureApi", window_capture_report(machine)},
        {"isolatedWorker", true},
        {"preferredBackend", preferred_backend(machine)},
        {"quality", Json::object({{"bitratePolicy", "resolution_tiered"},
                                  {"captureFps", 30},
                                  {"profile", "720p30"},
                                  {"resolutionPolicy", "fixed_canvas_aspect_fit"}})},
        {"reason", reason()},
        {"schemaVersion", "tarnivel_recording_capture_capabilities_v1"},
        {"screenCapture",
         Json::object({{"available", target && machine.can_see_windows},
                       {"backend", "windows_graphics_capture_primary_monitor_fallback"},
                       {"monitorSelection", target ? "target_window_monitor" : "primary_monitor_candidate"}})},
        {"selectedBackend", can_start ? capture_backend_name(routes.front()) : "unselected"},
        {"supported", supported},
        {"windowsBuild", 0},
    });
}

}
