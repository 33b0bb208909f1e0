/*
 * Keeps the toolkit's text scale at the first monitor's scale, less what the toolkit already
 * enlarges by its whole-number window factor. follow_text_scale applies it once and again whenever
 * the text setting or the monitors change.
 */
#include "platform/web_view/linux/text_scale.hpp"
#include <gtk/gtk.h>
#include <cmath>
#include "platform/system/monitors.hpp"

namespace tarnivel {

namespace {

constexpr double usual_dpi = 96, parts = 1024;
constexpr const char* setting = "gtk-xft-dpi";

// By way of the toolkit's own setting, which the engine and all dialogs follow.
void apply_text_scale() {
    const auto monitors = list_monitors();
    const GdkMonitor* const shown = gdk_display_get_monitor(gdk_display_get_default(), 0);
    const double now = text_scale();
    if (!monitors || !shown || !(now > 0)) return;
    // A monitor scale of 1.5 with factor 1 wants 1.5; a scale of 2 with factor 2 wants 1.
    const double wanted = monitors->front().scale / gdk_monitor_get_scale_factor(const_cast<GdkMonitor*>(shown));
    // Setting the value below raises the notification that calls this function again; here that
    // second round ends.
    if (std::abs(wanted - now) < 0.001) return;

    GtkSettings* const settings = gtk_settings_get_default();
    int dpi = 0;
    g_object_get(settings, setting, &dpi, nullptr);
    if (dpi <= 0) dpi = int(usual_dpi * parts);
    // Scaled in proportion: 98304 at a present scale of 1 becomes 147456 for 1.5.
    g_object_set(settings, setting, int(std::lround(dpi * wanted / now)), nullptr);
}

}

double text_scale() {
    const double dpi = gdk_screen_get_resolution(gdk_screen_get_default());
    return dpi > 0 ? dpi / usual_dpi : 1;
}

void follow_text_scale() {
    static const bool listening = [] {
        g_signal_connect(gtk_settings_get_default(), "notify::gtk-xft-dpi", G_CALLBACK(apply_text_scale), nullptr);
        g_signal_connect(gdk_screen_get_default(), "monitors-changed", G_CALLBACK(apply_text_scale), nullptr);
        return true;
    }();
    if (listening) apply_text_scale();
}

}
