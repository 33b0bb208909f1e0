#include "platform/web_view/linux/main_loop.hpp"
#include <glib-unix.h>
#include <gtk/gtk.h>
#include <csignal>
#include "platform/system/linux/spawn.hpp"
#include "platform/system/windows.hpp"
#include "platform/web_view/linux/gobject.hpp"
#include "platform/web_view/linux/graphics.hpp"
#include "platform/web_view/linux/images.hpp"
#include "platform/web_view/linux/sandbox.hpp"
#include "platform/web_view/linux/text_scale.hpp"

namespace tarnivel {

namespace {
// Our pages never calculate for long. The engine's compiler for those that do would cost more than it saves: 12 MB in a
// match, and time of the processor.
void do_without_long_calculations() { set_own_variable("JSC_useDFGJIT", "0"); }

// The toolkit talks to the desktop over the session's bus, and by default ends the program when that goes away.
void outlive_session_bus() {
    auto keep_running = [](GObject*, GAsyncResult* result, gpointer) {
        if (GDBusConnection* bus = g_bus_get_finish(result, nullptr)) {
            g_dbus_connection_set_exit_on_close(bus, FALSE);
            g_object_unref(bus);
        }
    };
    g_bus_get(G_BUS_TYPE_SESSION, nullptr, keep_running, nullptr);
}
}

Result<std::unique_ptr<MainLoop>> MainLoop::create(const ApplicationOptions& options) {
    if (!g_get_application_name()) g_set_application_name(options.name.c_str());
    if (!options.identifier.empty()) g_set_prgname(options.identifier.c_str());
    gdk_set_allowed_backends("x11");
    // All variables are set before the toolkit starts threads, which read them at any time.
    do_without_graphics_stack();
    do_without_long_calculations();
    do_without_lost_accessibility_bus();
    if (!gtk_init_check(nullptr, nullptr)) return fail("no display");
    follow_text_scale();
    answer_restore_requests();
    outlive_session_bus();
    return std::unique_ptr<MainLoop>(new MainLoop(options));
}

MainLoop::MainLoop(const ApplicationOptions& options)
    : loop_(g_main_loop_new(nullptr, FALSE)), asked_to_end_(options.asked_to_end) {
    if (auto icon = read_image(options.icon)) gtk_window_set_default_icon(icon);
}

MainLoop::~MainLoop() { g_main_loop_unref(loop_); }

double MainLoop::display_scale() const {
    GdkMonitor* monitor = gdk_display_get_monitor(gdk_display_get_default(), 0);
    return text_scale() * (monitor ? gdk_monitor_get_scale_factor(monitor) : 1);
}

void MainLoop::quit() {
    ended_ = true;
    g_main_loop_quit(loop_);
}

void MainLoop::run() {
    constexpr int ending_signals[] = {SIGTERM, SIGINT, SIGHUP};
    auto end = [](gpointer self) -> gboolean {
        auto& loop = *static_cast<MainLoop*>(self);
        if (const auto ask = std::exchange(loop.asked_to_end_, nullptr))
            ask();
        else
            loop.quit();
        return G_SOURCE_CONTINUE;
    };
    std::vector<guint> watches;
    for (int signal : ending_signals) watches.push_back(g_unix_signal_add(signal, end, this));
    if (!ended_) g_main_loop_run(loop_);
    for (guint watch : watches) g_source_remove(watch);
}

}
