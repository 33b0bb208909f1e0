#pragma once
#include <cstdint>
#include <string_view>
#include "services/companion/rail_governor.hpp"

namespace tarnivel::companion {

// Why there is no picture of a screen or a window
enum class ScreenLoss : std::uint8_t {
    none,
    disabled,
    not_running,
    no_source,
    no_window_selected,
    window_lost,
    window_minimized,
    queue_suspended,
    maintenance_suspended,
    activity_suspended,
    mute_suspended,
    first_say_suspended,
    unsupported_source,
    capture_failed,
    empty_frame,
    black_frame,
    encode_failed,
};
std::string_view to_text(ScreenLoss loss);

ScreenLoss loss_by_rails(const RailGovernor& rails);  // by what keeps the companion from looking

// By the words of a capture that failed
ScreenLoss main_screen_loss(std::string_view error);
ScreenLoss second_window_loss(std::string_view error);

}
