#pragma once
#include <pulse/pulseaudio.h>
#include <functional>
#include <memory>
#include "base/core/async.hpp"

namespace tarnivel {

struct ReleaseSound {
    void operator()(pa_mainloop* loop) const { pa_mainloop_free(loop); }
    void operator()(pa_context* context) const {
        pa_context_disconnect(context);
        pa_context_unref(context);
    }
    void operator()(pa_stream* stream) const {
        pa_stream_disconnect(stream);
        pa_stream_unref(stream);
    }
    void operator()(pa_operation* operation) const { pa_operation_unref(operation); }
};
template <class T>
using HeldSound = std::unique_ptr<T, ReleaseSound>;

// A connection to the sound server. It has no thread: what the server says comes in while somebody waits for it.
class SoundServer {
public:
    Result<> connect(const Scope& scope = Scope()) {
        context_.reset(pa_context_new(pa_mainloop_get_api(loop_.get()), "Tarnivel"));
        if (pa_context_connect(context_.get(), nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr) < 0)
            return fail("no_sound_server");
        return wait([this] { return pa_context_get_state(context_.get()) == PA_CONTEXT_READY; }, scope);
    }

    pa_context* context() const { return context_.get(); }
    bool is_connected() const { return PA_CONTEXT_IS_GOOD(pa_context_get_state(context_.get())); }

    Result<> wait(const std::function<bool()>& test, const Scope& scope = Scope()) {
        constexpr Duration patience = 8s;  // a device may have to wake up first
        const Scope limited = scope.within(patience);
        const std::stop_callback wake(scope.stop(), [this] { pa_mainloop_wakeup(loop_.get()); });
        while (!test()) {
            TRY(limited.check());
            const auto left = std::chrono::ceil<std::chrono::microseconds>(limited.remaining());
            if (!is_connected() || !step(static_cast<int>(left.count()))) return fail("no_sound_server");
        }
        return {};
    }
    Result<> wait(HeldSound<pa_operation> operation) {
        if (!operation) return fail("no_sound_server");
        return wait([&] { return pa_operation_get_state(operation.get()) != PA_OPERATION_RUNNING; });
    }

    // Until the test fails, or the connection does.
    void serve(const Scope& scope, const std::function<bool()>& test) {
        const std::stop_callback wake(scope.stop(), [this] { pa_mainloop_wakeup(loop_.get()); });
        while (!scope.stopping() && test() && step(-1)) {
        }
    }

    // Takes in what the server says, and waits for it so long at most. False once it has gone.
    bool step(int longest_us) {
        return pa_mainloop_prepare(loop_.get(), longest_us) >= 0 && pa_mainloop_poll(loop_.get()) >= 0 &&
               pa_mainloop_dispatch(loop_.get()) >= 0;
    }

private:
    HeldSound<pa_mainloop> loop_{pa_mainloop_new()};
    HeldSound<pa_context> context_;
};

}
