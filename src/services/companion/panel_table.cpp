/*
 * Finds a panel by its key in the fixed table, null when none has it, and records a panel's
 * visibility along with its fixed focusability.
 */
#include "services/companion/panel_table.hpp"
#include <algorithm>

namespace tarnivel::companion {

const PanelWindow* find_panel(std::string_view key) {
    const auto found = std::ranges::find(panel_windows, key, &PanelWindow::key);
    return found == panel_windows.end() ? nullptr : *found;
}

void store_panel_visibility(RuntimeStore& store, const PanelWindow& panel, bool visible, std::string_view reason) {
    update_companion_shell_surface(store, panel.key, {.visible = visible, .focusable = panel.focusable}, reason);
}

}
