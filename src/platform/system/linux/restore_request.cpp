#include "platform/system/linux/restore_request.hpp"
#include <gdk/gdkx.h>
#include <gtk/gtk.h>
#include "platform/system/windows.hpp"

namespace tarnivel {

namespace {

GdkFilterReturn show_requested_window(GdkXEvent* event, GdkEvent*, gpointer) {
    const auto* message = static_cast<const XEvent*>(event);
    if (message->type != ClientMessage) return GDK_FILTER_CONTINUE;
    GdkDisplay* const display = ::gdk_display_get_default();
    if (message->xclient.message_type != ::gdk_x11_get_xatom_by_name_for_display(display, restore_request))
        return GDK_FILTER_CONTINUE;

    GdkWindow* const window = ::gdk_x11_window_lookup_for_display(display, message->xclient.window);
    gpointer widget = nullptr;
    if (window) ::gdk_window_get_user_data(window, &widget);
    if (widget && GTK_IS_WINDOW(widget)) {
        ::gtk_window_deiconify(GTK_WINDOW(widget));  // it may have been minimised before it was hidden
        // With the present time, or the window manager takes it for an old wish and keeps the focus where it is.
        ::gtk_window_present_with_time(GTK_WINDOW(widget), ::gdk_x11_get_server_time(window));
    }
    return GDK_FILTER_REMOVE;
}

}

void answer_restore_requests() {
    if (GDK_IS_X11_DISPLAY(::gdk_display_get_default()))
        ::gdk_window_add_filter(nullptr, show_requested_window, nullptr);
}

}
