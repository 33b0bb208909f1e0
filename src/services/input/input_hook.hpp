#pragma once
#include <cstdint>
#include <functional>
#include "services/bridge/service_context.hpp"

namespace tarnivel::input {

// Listens to the keyboard for the user's shortcuts, from a thread of its own. Every key that is pressed is told as
// well.
void start_input_hook(const bridge::ServiceContext& context, std::function<void(std::uint32_t key)> pressed);

// Takes over the shortcuts that the settings hold now.
void reload_shortcut_bindings(const bridge::ServiceContext& context);

// Whether any overlay can be seen; some shortcuts and the wheel then belong to it. Wakes the hook when that changes.
void set_overlays_visible_flag(bool visible);

}
