#include <EGL/egl.h>
#include <dlfcn.h>
#include <glvnd/libeglabi.h>
#include <cstring>

// Lies between the web engine and Mesa's drawing library, on machines without a graphics card. The engine makes a
// display as soon as a page's process begins, and Mesa then loads a compiler for what the processor should draw: 60 MB,
// and a fifth of the program's start. But most of our pages never draw by it. So the display only begins once
// something looks for a way to draw on it.
namespace {

__EGLapiImports mesa;

template <class Function>
Function of_mesa(const char* name) {
    return reinterpret_cast<Function>(mesa.getProcAddress(name));
}

EGLBoolean promise_display(EGLDisplay, EGLint* major, EGLint* minor) {
    if (major) *major = 1;
    if (minor) *minor = 5;
    return EGL_TRUE;
}

void begin_display(EGLDisplay display) {
    static const auto begin = of_mesa<decltype(&eglInitialize)>("eglInitialize");
    begin(display, nullptr, nullptr);  // does nothing where it has begun
}

// Asked before anything is drawn. These Mesa has for every display that the processor draws.
const char* tell(EGLDisplay display, EGLint name) {
    static const auto tell_of_mesa = of_mesa<decltype(&eglQueryString)>("eglQueryString");
    if (display == EGL_NO_DISPLAY) return tell_of_mesa(display, name);
    if (name == EGL_VERSION) return "1.5";
    if (name == EGL_EXTENSIONS)
        return "EGL_KHR_create_context EGL_KHR_fence_sync EGL_KHR_image_base EGL_KHR_no_config_context "
               "EGL_KHR_surfaceless_context EGL_KHR_wait_sync";
    begin_display(display);
    return tell_of_mesa(display, name);
}

EGLBoolean choose_config(EGLDisplay display, const EGLint* wanted, EGLConfig* found, EGLint size, EGLint* count) {
    begin_display(display);
    return of_mesa<decltype(&eglChooseConfig)>("eglChooseConfig")(display, wanted, found, size, count);
}

EGLBoolean list_configs(EGLDisplay display, EGLConfig* found, EGLint size, EGLint* count) {
    begin_display(display);
    return of_mesa<decltype(&eglGetConfigs)>("eglGetConfigs")(display, found, size, count);
}

// One that needs no configuration may be the first that is asked for.
EGLContext create_context(EGLDisplay display, EGLConfig config, EGLContext shared, const EGLint* wanted) {
    begin_display(display);
    return of_mesa<decltype(&eglCreateContext)>("eglCreateContext")(display, config, shared, wanted);
}

void* function_named(const char* name) {
    const auto is = [&](const char* other) { return std::strcmp(name, other) == 0; };
    if (is("eglInitialize")) return reinterpret_cast<void*>(promise_display);
    if (is("eglQueryString")) return reinterpret_cast<void*>(tell);
    if (is("eglChooseConfig")) return reinterpret_cast<void*>(choose_config);
    if (is("eglGetConfigs")) return reinterpret_cast<void*>(list_configs);
    if (is("eglCreateContext")) return reinterpret_cast<void*>(create_context);
    return mesa.getProcAddress(name);
}

}

// Asked by the system's library, which finds this one by the file beside it.
extern "C" [[gnu::visibility("default")]] EGLBoolean __egl_Main(uint32_t version, const __EGLapiExports* exports,
                                                                __EGLvendorInfo* vendor, __EGLapiImports* imports) {
    void* library = dlopen("libEGL_mesa.so.0", RTLD_NOW | RTLD_LOCAL);
    const auto begin = library ? reinterpret_cast<decltype(&__egl_Main)>(dlsym(library, "__egl_Main")) : nullptr;
    if (!begin || !begin(version, exports, vendor, &mesa)) return EGL_FALSE;
    *imports = mesa;
    imports->getProcAddress = function_named;
    return EGL_TRUE;
}
