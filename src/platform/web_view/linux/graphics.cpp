#include "platform/web_view/linux/graphics.hpp"
#include <dlfcn.h>
#include <filesystem>
#include <optional>
#include "base/core/env_flags.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/graphics_adapters.hpp"
#include "platform/system/linux/spawn.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

// The file that leads to Mesa's drawing library; none when another one may draw here.
std::optional<fs::path> only_mesa() {
    std::optional<fs::path> found;
    for (const char* folder : {"/etc/glvnd/egl_vendor.d", "/usr/share/glvnd/egl_vendor.d"}) {
        std::error_code missing;
        for (const auto& entry : fs::directory_iterator(folder, missing)) {
            if (found || !entry.path().filename().string().contains("mesa")) return {};
            found = entry.path();
        }
    }
    return found;
}

// Beside the program; what lies in it says why.
fs::path late_graphics_folder() {
    const auto program = executable_path();
    return program ? program->parent_path() / "late_graphics" : fs::path();
}

void load_drawing_library_late() {
    constexpr const char* ways = "__EGL_VENDOR_LIBRARY_FILENAMES";
    const fs::path late = late_graphics_folder() / "vendor.json";
    std::error_code ignored;
    if (!env_or(ways, "").empty() || !fs::exists(late, ignored)) return;
    // Mesa's own way stays the second one, for who can't reach ours.
    if (const auto mesa = only_mesa()) set_own_variable(ways, late.string() + ":" + mesa->string());
}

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
        set_own_variable(settled, "1");
    set_own_variable("WEBKIT_WEB_RENDER_DEVICE_FILE", "none");
    set_own_variable("GDK_GL", "disable");
    load_drawing_library_late();
}

void share_late_graphics(WebKitWebContext* context) {
    const fs::path folder = late_graphics_folder();
    std::error_code ignored;
    if (fs::exists(folder, ignored)) webkit_web_context_add_path_to_sandbox(context, folder.c_str(), TRUE);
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

// This tells that the display takes no pictures from shared memory. Where the processor draws, the toolkit would keep
// room there for all that it has ever sent, up to 24 MB. Over the connection they cost more time, but only a video
// shows it: 2 % of a processor here and 4 % in the display's server, after the match.
extern "C" int XShmQueryExtension(void* display) {
    if (!tarnivel::has_graphics_card()) return 0;
    static const auto ask = reinterpret_cast<decltype(&XShmQueryExtension)>(dlsym(RTLD_NEXT, "XShmQueryExtension"));
    return ask(display);
}
