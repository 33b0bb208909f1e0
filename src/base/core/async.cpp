#include "base/core/async.hpp"
#include <pthread.h>
#include <algorithm>
#include <atomic>
#include <list>
#include <thread>
#include "base/core/failures.hpp"
#include "base/core/handler_stack.hpp"

namespace tarnivel {

// --- Scope ---

Scope Scope::within(Duration limit) const {
    const TimePoint now = clock_->now();
    return until(limit >= never - now ? never : now + limit);
}

Scope Scope::until(TimePoint deadline) const { return Scope(*clock_, stop_, std::min(deadline_, deadline)); }

Duration Scope::remaining() const {
    if (deadline_ == never) return Duration::max();
    return std::max(deadline_ - clock_->now(), Duration::zero());
}

Result<> Scope::check() const {
    if (stopping()) return fail(std::string(cancelled));
    if (deadline_ != never && clock_->now() >= deadline_) return fail(std::string(timed_out));
    return {};
}

Result<> Scope::sleep(Duration duration) const {
    const Scope nap = within(duration);
    std::mutex mutex;
    std::condition_variable_any never_notified;
    std::unique_lock lock(mutex);
    while (nap.check()) clock_->wait(lock, never_notified, nap.deadline_, stop_);
    return check();
}

Cancellable::Cancellable(const Scope& parent)
    : forward_(parent.stop(), [source = source_]() mutable { source.request_stop(); }),
      scope_(parent.clock(), source_.get_token(), parent.deadline()) {}

// --- Tasks ---

struct Task::State {
    State(std::string task_name, std::function<void(Scope&)> task_body)
        : name(std::move(task_name)), body(std::move(task_body)) {}

    const std::string name;
    std::function<void(Scope&)> body;
    std::stop_source stop;
    std::atomic<std::thread::id> thread;
    std::atomic<bool> done = false;

    void run(Clock& clock) {
        thread = std::this_thread::get_id();
        ::pthread_setname_np(::pthread_self(), name.substr(0, 15).c_str());
        try {
            Scope scope(clock, stop.get_token());
            body(scope);
        } catch (...) {
            report_current_failure("task " + name);
        }
        body = nullptr;  // what it holds is gone before anybody is told that it ended
        done = true;
        done.notify_all();
    }
};

void Task::request_stop() const {
    if (state_) state_->stop.request_stop();
}

void Task::join() const {
    if (!state_) return;
    if (state_->thread.load() == std::this_thread::get_id() && !state_->done) panic("a task waits for itself");
    state_->done.wait(false);
}

bool Task::running() const { return state_ && !state_->done; }

// Threads are kept a while for the next tasks, because many live for milliseconds only.
struct TaskPool::State {
    static constexpr std::size_t most_idle_threads = 8;
    static constexpr auto longest_idle = std::chrono::seconds(10);

    explicit State(Clock& pool_clock) : clock(pool_clock) {}

    Clock& clock;
    mutable std::mutex mutex;
    std::condition_variable handed_over, thread_ended;
    std::list<std::shared_ptr<Task::State>> running;
    std::deque<std::shared_ptr<Task::State>> next;  // each has an idle thread that will take it
    std::size_t idle = 0;
    std::list<std::thread> threads, ended;
    bool stopped = false;

    void work(std::list<std::thread>::iterator self, std::shared_ptr<Task::State> task) {
        const HandlerStack for_crashes;
        while (task) {
            task->run(clock);
            std::unique_lock lock(mutex);
            running.remove(task);
            task = nullptr;
            if (stopped || idle - next.size() >= most_idle_threads) break;
            ++idle;
            handed_over.wait_for(lock, longest_idle, [&] { return stopped || !next.empty(); });
            --idle;
            if (next.empty()) break;
            task = std::move(next.front());
            next.pop_front();
        }
        std::lock_guard lock(mutex);
        ended.splice(ended.end(), threads, self);
        thread_ended.notify_all();
    }
};

TaskPool::TaskPool(Clock& clock) : clock_(clock), state_(std::make_unique<State>(clock)) {}
TaskPool::~TaskPool() { stop_all(); }

Task TaskPool::start(std::string name, std::function<void(Scope&)> body) {
    auto task = std::make_shared<Task::State>(std::move(name), std::move(body));
    std::list<std::thread> ended;
    {
        std::lock_guard lock(state_->mutex);
        if (state_->stopped) return {};
        if (state_->idle > state_->next.size()) {
            state_->next.push_back(task);
            state_->handed_over.notify_one();
        } else {
            std::list<std::thread> fresh(1);
            const auto self = fresh.begin();
            *self = std::thread([state = state_.get(), self, task] { state->work(self, task); });
            state_->threads.splice(state_->threads.end(), fresh);
        }
        state_->running.push_back(task);
        ended.swap(state_->ended);  // only now: the system may refuse a thread, and then these must still be known
    }
    for (std::thread& thread : ended) thread.join();
    return Task(std::move(task));
}

void TaskPool::stop_all() {
    std::list<std::shared_ptr<Task::State>> running;
    {
        std::lock_guard lock(state_->mutex);
        state_->stopped = true;
        running = state_->running;
    }
    state_->handed_over.notify_all();
    for (const auto& task : running) task->stop.request_stop();
    for (const auto& task : running) Task(task).join();

    std::list<std::thread> ended;
    {
        std::unique_lock lock(state_->mutex);
        state_->thread_ended.wait(lock, [&] { return state_->threads.empty(); });
        ended.swap(state_->ended);
    }
    for (std::thread& thread : ended) thread.join();
}

std::vector<std::string> TaskPool::running() const {
    std::lock_guard lock(state_->mutex);
    std::vector<std::string> names;
    for (const auto& task : state_->running) names.push_back(task->name);
    return names;
}

// --- Signal, semaphore, interval ---

// Both tell with the lock held: who has waited may take them with him as soon as it is free.

void Signal::raise() {
    std::lock_guard lock(mutex_);
    raised_ = true;
    // All, because the one that is picked may be about to give up.
    changed_.notify_all();
}

Result<> Signal::wait(const Scope& scope) {
    std::unique_lock lock(mutex_);
    TRY(scope.wait(lock, changed_, [&] { return raised_; }));
    raised_ = false;
    return {};
}

bool Signal::take() {
    std::lock_guard lock(mutex_);
    return std::exchange(raised_, false);
}

Semaphore::Permit::~Permit() {
    if (owner_ == nullptr) return;
    std::lock_guard lock(owner_->mutex_);
    ++owner_->free_;
    owner_->changed_.notify_all();
}

Result<Semaphore::Permit> Semaphore::acquire(const Scope& scope) {
    std::unique_lock lock(mutex_);
    TRY(scope.wait(lock, changed_, [&] { return free_ > 0; }));
    --free_;
    return Permit(*this);
}

std::optional<Semaphore::Permit> Semaphore::try_acquire() {
    std::lock_guard lock(mutex_);
    if (free_ <= 0) return {};
    --free_;
    return Permit(*this);
}

Interval::Interval(Clock& clock, Duration period, Late late)
    : clock_(clock), period_(period), late_(late), next_(clock.now()) {}

bool Interval::wait(const Scope& scope) {
    if (!scope.sleep(next_ - clock_.now())) return false;
    next_ += period_;
    // Beats that nobody waited for are dropped; the next one keeps the rhythm.
    if (const TimePoint now = clock_.now(); late_ == Late::skip && next_ <= now)
        next_ += ((now - next_) / period_ + 1) * period_;
    return true;
}

}
