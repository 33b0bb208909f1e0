/*
 * Runs toolkit work on the main thread and holds the caller until the work reports its end or the
 * scope is over. A caller on the main thread turns the GLib loop itself in run_here(); any other
 * posts the work to that loop and sleeps on a condition variable. Both share a Waiting by
 * shared_ptr, since the finished callback may still come after the caller has left.
 */
#include "platform/system/linux/ui_thread.hpp"
#include <gtk/gtk.h>
#include <unistd.h>

namespace tarnivel {

namespace {

struct Waiting {
    std::mutex mutex;
    std::condition_variable_any changed;
    bool finished = false;

    // Wakes both kinds of caller: the notification reaches a thread asleep on `changed`, the
    // wakeup a main thread blocked in serve_windows().
    void finish() {
        {
            std::lock_guard lock(mutex);
            finished = true;
        }
        changed.notify_all();
        ::g_main_context_wakeup(nullptr);
    }
    bool is_finished() {
        std::lock_guard lock(mutex);
        return finished;
    }
};

void post(std::function<void()> work) {
    // Returning G_SOURCE_REMOVE makes this run once; GLib then calls `drop`, which frees the
    // function.
    const auto run = [](gpointer data) -> gboolean {
        (*static_cast<std::function<void()>*>(data))();
        return G_SOURCE_REMOVE;
    };
    const auto drop = [](gpointer data) { delete static_cast<std::function<void()>*>(data); };
    ::g_idle_add_full(G_PRIORITY_DEFAULT, run, new std::function<void()>(std::move(work)), drop);
}

// One round of the thread's loop, which ends at the latest with the scope.
void serve_windows(const Scope& scope) {
    guint timer = 0;
    if (scope.deadline() != Scope::never) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(scope.remaining()).count();
        // The timer only ends the blocking iteration in time. With 90 seconds left it fires after
        // 60, and run_here() goes round again.
        timer = ::g_timeout_add(
            static_cast<guint>(std::clamp<std::int64_t>(left, 0, 60'000)),
            [](gpointer) -> gboolean { return G_SOURCE_CONTINUE; }, nullptr);
    }
    ::g_main_context_iteration(nullptr, true);
    if (timer) ::g_source_remove(timer);
}

Result<> run_here(const Scope& scope, const UiWork& work, const std::shared_ptr<Waiting>& waiting) {
    if (!::gtk_init_check(nullptr, nullptr)) return fail("no_display");
    const std::stop_callback wake(scope.stop(), [] { ::g_main_context_wakeup(nullptr); });
    work.begin([waiting] { waiting->finish(); });
    while (!waiting->is_finished()) {
        if (auto ended = scope.check(); !ended) {
            if (work.cancel) work.cancel();
            return ended;
        }
        serve_windows(scope);
    }
    return {};
}

}

Result<> run_on_ui_thread(const Scope& scope, UiWork work) {
    auto waiting = std::make_shared<Waiting>();
    // On Linux the main thread's id equals the process's.
    if (::gettid() == ::getpid()) return run_here(scope, work, waiting);

    // Nobody serves windows before the main thread has found a display.
    if (!::gdk_display_get_default()) return fail("no_display");
    post([begin = std::move(work.begin), waiting] { begin([waiting] { waiting->finish(); }); });
    std::unique_lock lock(waiting->mutex);
    auto finished = scope.wait(lock, waiting->changed, [&] { return waiting->finished; });
    // Posted but not waited for: the caller may return before the cancelling has run.
    if (!finished && work.cancel) post(std::move(work.cancel));
    return finished;
}

}
