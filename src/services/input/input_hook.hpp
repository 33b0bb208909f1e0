#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::input {

// Listens to the keyboard for the user's shortcuts, from a thread of its own.
void start_input_hook(const bridge::ServiceContext& context);

// Takes over the shortcuts that the settings hold now.
void reload_shortcut_bindings(const bridge::ServiceContext& context);

// Whether any overlay can be seen; some shortcuts and the wheel then belong to it. Wakes the hook when that changes.
void set_overlays_visible_flag(bool visible);

}
