#pragma once
#include "base/core/result.hpp"
#include "services/bridge/service_context.hpp"

// The window in which the user chooses what the companion may look at.
namespace tarnivel::companion {

inline constexpr std::string_view screen_picker = "companion-screen-picker";

// True when it was there already, and was only brought to the front. A failure leaves things as they were.
Result<bool> open_screen_picker_window(const bridge::ServiceContext& context);

// It can't be seen any more at once, and is gone a moment later, when its page has had its answer.
Result<> close_screen_picker(const bridge::ServiceContext& context);

}
