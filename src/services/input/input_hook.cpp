#include "services/input/input_hook.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::input {

void start_input_hook(const bridge::ServiceContext&) { missing<"input: keyboard hook">(); }
void reload_shortcut_bindings(const bridge::ServiceContext&) { missing<"input: changed shortcuts">(); }

void set_overlays_visible_flag(bool) { missing<"input: keys that belong to a visible overlay">(); }

}
