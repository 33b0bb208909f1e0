/*
 * Answers the calls that place and size overlay windows through missing, whatever the window or
 * the measures, with one description for placing and another for remembering places.
 */
#include "services/overlays/window_placement.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

std::optional<LogicalRect> initial_overlay_rect(const bridge::ServiceContext&, std::string_view, std::string_view) {
    return missing<"overlays: placing windows">();
}
Result<> apply_window_logical_size(const bridge::ServiceContext&, const WebWindow&, LogicalSize) {
    return missing<"overlays: placing windows">();
}
Result<> apply_window_logical_position(const bridge::ServiceContext&, const WebWindow&, LogicalPosition) {
    return missing<"overlays: placing windows">();
}
Result<> apply_window_physical_size(const bridge::ServiceContext&, const WebWindow&, PhysicalSize) {
    return missing<"overlays: placing windows">();
}
Result<> apply_window_physical_position(const bridge::ServiceContext&, const WebWindow&, PhysicalPosition) {
    return missing<"overlays: placing windows">();
}
// Goes under the same description as the calls of WindowMemoryStore, as label_has_window_memory
// does, and not under that of placing windows. It returns nothing, so the caller learns no
// outcome.
void install_overlay_memory_listener(const bridge::ServiceContext&, const WebWindow&) {
    missing<"overlays: window memories">();
}
bool label_has_window_memory(std::string_view) { return missing<"overlays: window memories", bool>(); }

}
