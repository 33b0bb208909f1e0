/*
 * Sets the scale of the panels and, when it differs from the present one, has the open overlays
 * that have a native window follow it in one request.
 */
#include "platform/web_view/panels.hpp"
#include "platform/system/panel_scale.hpp"
#include "platform/web_view/application_state.hpp"
#include "platform/web_view/linux/native_window.hpp"

namespace tarnivel {

void scale_panels(Application& application, double scale) {
    if (panel_scale() == scale) return;
    set_panel_scale(scale);
    Application::State& state = application.state();
    state.ui.request([&state] {
        for (const auto& window : state.open_windows())
            if (window->native && window->options.overlay) window->native->follow_page_scale();
    });
}

}
