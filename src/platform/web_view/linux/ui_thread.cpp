/*
 * Carries work from other threads to the user-interface thread through one queue, which a source
 * in the main loop empties. Entries gather until open, run while the phase is running, and are
 * refused after close. A request made on the user-interface thread itself then runs at once, while
 * call waits for its work and hands back its exception. The queue is guarded by mutex_, but work
 * runs outside that lock, so it may add more.
 */
#include "platform/web_view/ui_thread.hpp"
#include <glib.h>
#include "base/core/failures.hpp"

namespace tarnivel {

void guarded(const std::function<void()>& work) {
    try {
        work();
    } catch (...) {
        report_current_failure("user-interface thread");
    }
}

void UiThread::request(std::function<void()> request) {
    if (is_current()) {
        {
            std::lock_guard lock(mutex_);
            if (phase_ == Phase::closed) return;
        }
        if (phase_ == Phase::running) {
            // Requests queued earlier go first, so that they keep their order with this one.
            run_requests();
            guarded(request);
            return;
        }
    }
    add({std::move(request), true});
}

namespace {
// Shared between the caller and the queue. Lets the caller go when the queue drops the work.
struct Call {
    enum class Stage { queued, running, done, given_up, dropped };
    std::mutex mutex;
    std::condition_variable_any changed;
    Stage stage = Stage::queued;
    std::exception_ptr failure;

    // Moves on only from the expected stage, so when starting, giving up and dropping compete, one
    // of them wins.
    bool move(Stage from, Stage to) {
        std::lock_guard lock(mutex);
        if (stage != from) return false;
        stage = to;
        changed.notify_all();
        return true;
    }
};
}

Result<> UiThread::call(const Scope& scope, const std::function<void()>& work) {
    if (is_current()) {
        // Queueing and waiting here would block the very thread that has to do the work.
        work();
        return {};
    }
    auto call = std::make_shared<Call>();
    // Has no object, only a deleter, which runs when the queued function is destroyed. If the work
    // never started, that wakes the caller; after a run the stage is no longer queued and nothing
    // happens.
    auto dropped =
        std::shared_ptr<void>(nullptr, [call](void*) { call->move(Call::Stage::queued, Call::Stage::dropped); });
    post([call, &work, dropped = std::move(dropped)] {
        // After the caller has given up, its work no longer exists, so the reference mustn't be
        // touched.
        if (!call->move(Call::Stage::queued, Call::Stage::running)) return;
        try {
            work();
        } catch (...) {
            call->failure = std::current_exception();
        }
        call->move(Call::Stage::running, Call::Stage::done);
    });

    std::unique_lock lock(call->mutex);
    auto left_queue = [&] { return call->stage != Call::Stage::queued; };
    // The work may have started just as the wait ended; then it is too late to give up.
    if (auto waited = scope.wait(lock, call->changed, left_queue); !waited && !left_queue()) {
        call->stage = Call::Stage::given_up;
        return waited;
    }
    // Without regard to scope, since running work still uses what belongs to the caller.
    call->changed.wait(lock, [&] { return call->stage != Call::Stage::running; });
    if (call->stage == Call::Stage::dropped) return fail("application ended");
    if (call->failure) std::rethrow_exception(call->failure);
    return {};
}

void UiThread::open() {
    std::lock_guard lock(mutex_);
    phase_ = Phase::running;
    if (!waiting_.empty()) wake();
}

void UiThread::close() {
    // Destroyed after the lock is released, because what an entry holds may make a request as it
    // goes, as a Tray does, and lock mutex_ again.
    std::deque<Entry> dropped;
    {
        std::lock_guard lock(mutex_);
        phase_ = Phase::closed;
        dropped.swap(waiting_);
        if (source_) g_source_remove(source_);
        source_ = 0;
    }
}

void UiThread::add(Entry entry) {
    std::lock_guard lock(mutex_);
    if (phase_ == Phase::closed) return;
    waiting_.push_back(std::move(entry));
    if (phase_ == Phase::running) wake();
}

// To be called with mutex_ held. One source serves the whole queue, so a second isn't added.
void UiThread::wake() {
    if (source_) return;
    auto run = [](void* self) -> gboolean {
        static_cast<UiThread*>(self)->run_waiting();
        return G_SOURCE_REMOVE;
    };
    // At the usual idle priority the work would wait behind redrawing.
    source_ = g_idle_add_full(G_PRIORITY_DEFAULT, run, this, nullptr);
}

// Only what is there now: work that posts more work must not keep the windows from being served.
void UiThread::run_waiting() {
    std::size_t left = 0;
    {
        std::lock_guard lock(mutex_);
        // This source ends after the run, so work that adds entries must be able to set up a new
        // one.
        source_ = 0;
        left = waiting_.size();
    }
    for (; left > 0; --left) {
        Entry entry;
        {
            std::lock_guard lock(mutex_);
            // Work can shorten the queue meanwhile, by a request that runs the other requests or
            // by closing, so the count is only an upper limit.
            if (waiting_.empty()) return;
            entry = std::move(waiting_.front());
            waiting_.pop_front();
        }
        guarded(entry.run);
    }
    std::lock_guard lock(mutex_);
    if (!waiting_.empty()) wake();
}

void UiThread::run_requests() {
    std::vector<Entry> requests;
    {
        std::lock_guard lock(mutex_);
        if (waiting_.empty()) return;
        std::deque<Entry> tasks;
        // Both kinds keep their order: of request A, task B and request C, A and C run now and B
        // stays queued.
        for (Entry& entry : waiting_)
            if (entry.is_request)
                requests.push_back(std::move(entry));
            else
                tasks.push_back(std::move(entry));
        waiting_ = std::move(tasks);
    }
    for (Entry& entry : requests) guarded(entry.run);
}

}
