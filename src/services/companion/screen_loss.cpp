/*
 * Sorts the reasons for a missing picture into ScreenLoss values and gives each its text. Closed
 * gates are judged by loss_by_rails, failed captures by their error code. The main screen and the
 * second window first pick out the codes that mean something special to them and leave the others
 * to loss_of_frame.
 */
#include "services/companion/screen_loss.hpp"
#include <array>
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

ScreenLoss loss_of_frame(std::string_view error) {
    if (one_of(error, {"empty_frame", "client_rect_empty"})) return ScreenLoss::empty_frame;
    if (error == "black_frame") return ScreenLoss::black_frame;
    // The encoder's code is followed by a colon and details, so it can't be compared as a whole.
    // An unfamiliar code ends up as capture_failed.
    return error.contains("jpeg_encode_failed") ? ScreenLoss::encode_failed : ScreenLoss::capture_failed;
}

}

std::string_view to_text(ScreenLoss loss) {
    // The enum's value is the index, so a new loss needs its text at the same position.
    constexpr std::array<std::string_view, 17> texts{"none",
                                                     "disabled",
                                                     "not_running",
                                                     "no_source",
                                                     "no_window_selected",
                                                     "window_lost",
                                                     "window_minimized",
                                                     "queue_suspended",
                                                     "maintenance_suspended",
                                                     "activity_suspended",
                                                     "mute_suspended",
                                                     "first_say_suspended",
                                                     "unsupported_source",
                                                     "capture_failed",
                                                     "empty_frame",
                                                     "black_frame",
                                                     "encode_failed"};
    return texts[static_cast<std::size_t>(loss)];
}

ScreenLoss loss_by_rails(const RailGovernor& rails) {
    const RailGates& gates = rails.gates();
    // Several gates can be closed at once, and the first match wins: queue and mute together give
    // queue_suspended, but terminal goes before queue. With no gate closed the answer is
    // not_running.
    if (gates.terminal) return ScreenLoss::maintenance_suspended;
    if (gates.queue) return ScreenLoss::queue_suspended;
    if (gates.runtime) return ScreenLoss::maintenance_suspended;
    if (gates.activity) return ScreenLoss::activity_suspended;
    if (gates.mute) return ScreenLoss::mute_suspended;
    return gates.first_say ? ScreenLoss::first_say_suspended : ScreenLoss::not_running;
}

ScreenLoss main_screen_loss(std::string_view error) {
    // The ending covers the codes of main_screen_target such as "foreground_window_missing", and
    // the camera's "native_display_source_missing". A new code that ends this way is counted as
    // no_source too.
    if (error == "no_window_selected" || error.ends_with("_missing")) return ScreenLoss::no_source;
    if (one_of(error, {"unsupported_source", "display_capture_not_implemented"})) return ScreenLoss::unsupported_source;
    return loss_of_frame(error);
}

ScreenLoss second_window_loss(std::string_view error) {
    if (error == "invalid_hwnd") return ScreenLoss::window_lost;
    if (error == "window_minimized") return ScreenLoss::window_minimized;
    return error == "empty_roi" ? ScreenLoss::empty_frame : loss_of_frame(error);
}

}
