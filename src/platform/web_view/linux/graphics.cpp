#include "platform/web_view/linux/graphics.hpp"
#include <dlfcn.h>
#include "platform/system/graphics_adapters.hpp"

namespace tarnivel {

namespace {

// One that was never asked to draw.
GdkGLContext* unused_context(GdkWindow* window) {
    static const GType type = [] {
        GTypeQuery parent;
        g_type_query(GDK_TYPE_GL_CONTEXT, &parent);
        return g_type_register_static_simple(GDK_TYPE_GL_CONTEXT, "TarnivelUnusedContext", parent.class_size, nullptr,
                                             parent.instance_size, nullptr, GTypeFlags(0));
    }();
    return GDK_GL_CONTEXT(g_object_new(type, "window", window, nullptr));
}

}

void do_without_graphics_stack() {
    if (has_graphics_card()) return;
    // Layers come from the pages' processes as plain pictures, so nobody needs to look for what else they might be.
    for (const char* settled : {"WEBKIT_DMABUF_RENDERER_FORCE_SHM", "WEBKIT_FORCE_DMABUF_RENDERER"})
        g_setenv(settled, "1", TRUE);
    g_setenv("WEBKIT_WEB_RENDER_DEVICE_FILE", "none", TRUE);
    g_setenv("GDK_GL", "disable", TRUE);
}

bool needs_layers(bool is_overlay) {
    return has_graphics_card() || (is_overlay && gdk_screen_is_composited(gdk_screen_get_default()));
}

void use_layers(WebKitSettings* settings, bool on) {
    webkit_settings_set_hardware_acceleration_policy(
        settings, on ? WEBKIT_HARDWARE_ACCELERATION_POLICY_ALWAYS : WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
}

}

// Stands before the toolkit's own function. The web engine makes layers only where this process could draw by a
// graphics card too, which it finds out by such a context; it never uses that for layers that are plain pictures.
extern "C" GdkGLContext* gdk_window_create_gl_context(GdkWindow* window, GError** error) {
    if (!tarnivel::has_graphics_card()) return tarnivel::unused_context(window);
    static const auto create =
        reinterpret_cast<decltype(&gdk_window_create_gl_context)>(dlsym(RTLD_NEXT, "gdk_window_create_gl_context"));
    return create(window, error);
}
