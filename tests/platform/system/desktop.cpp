#include "platform/system/desktop.hpp"
#include <gdk/gdkx.h>
#include "platform/system/windows.hpp"
#include "support/display.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

void use_desktop() {
    static const Display display;
    ::setenv("DISPLAY", display.name().c_str(), 1);
    static const bool ready = [] {
        ::g_set_application_name("Tarnivel");  // the toolkit's own hidden window takes it for its title
        if (!::gtk_init_check(nullptr, nullptr)) return false;
        answer_restore_requests();
        return true;
    }();
    if (!ready) throw std::runtime_error("no display");
}

bool serve_until(const std::function<bool()>& test) {
    const Scope limit = Scope().within(patience);
    // Other programs change what the test looks at, without a word to this one.
    const guint look_again = ::g_timeout_add(
        5, [](gpointer) -> gboolean { return G_SOURCE_CONTINUE; }, nullptr);
    bool holds = test();
    while (!holds && limit.check()) {
        ::g_main_context_iteration(nullptr, true);
        holds = test();
    }
    ::g_source_remove(look_again);
    return holds;
}

OwnWindow::OwnWindow(const std::string& title) : window_(GTK_WINDOW(::gtk_window_new(GTK_WINDOW_TOPLEVEL))) {
    ::gtk_window_set_title(window_, title.c_str());
    ::gtk_window_set_default_size(window_, 300, 200);
    ::gtk_widget_show(GTK_WIDGET(window_));
}

OwnWindow::~OwnWindow() {
    ::gtk_widget_destroy(GTK_WIDGET(window_));
    ::gdk_display_sync(::gdk_display_get_default());  // else others see it until the loop runs again
}

std::uint64_t OwnWindow::id() const { return ::gdk_x11_window_get_xid(::gtk_widget_get_window(GTK_WIDGET(window_))); }

}
