#pragma once
#include <glib-object.h>
#include <utility>

namespace tarnivel {

// Holds one reference to an object of the GLib family.
template <class T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    static Ref take(T* object) { return Ref(object); }  // the caller's reference
    static Ref to(T* object) { return Ref(object ? static_cast<T*>(g_object_ref(object)) : nullptr); }
    Ref(Ref&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    Ref& operator=(Ref&& other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Ref() {
        if (object_) g_object_unref(object_);
    }

    T* get() const { return object_; }
    operator T*() const { return object_; }

private:
    explicit Ref(T* object) : object_(object) {}
    T* object_ = nullptr;
};

// A text that GLib allocated.
inline std::string take_text(char* text) {
    std::string copy = text ? text : "";
    g_free(text);
    return copy;
}

// Connects a member function to a signal: connect<&PageView::on_load>(view, "load-changed", this). The function's
// arguments are the signal's, without the sender.
template <auto member>
struct Handler;
template <class C, class R, class... A, R (C::*member)(A...)>
struct Handler<member> {
    static R call(void*, A... arguments, void* self) { return (static_cast<C*>(self)->*member)(arguments...); }
};
template <auto member, class C>
gulong connect(void* sender, const char* signal, C* self) {
    return g_signal_connect(sender, signal, G_CALLBACK(Handler<member>::call), self);
}

}
