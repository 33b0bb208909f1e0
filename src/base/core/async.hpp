#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <limits>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <utility>
#include <vector>
#include "base/core/clock.hpp"
#include "base/core/lock_order.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

// A value and its lock are one thing: *settings.lock() = next; or  auto state = bridge.lock(); state->phase = ...
// Where the domain fixes an order of locks, each gets a rank: a lock may be taken while lower ranks are held.
template <class T, int rank = 0>
class Guarded {
public:
    template <class... A>
    explicit Guarded(A&&... arguments) : value_(std::forward<A>(arguments)...) {}

    template <class V>
    class Access {
    public:
        V& operator*() const { return *value_; }
        V* operator->() const { return value_; }
        std::unique_lock<std::mutex>& mutex_lock() { return lock_; }

    private:
        friend Guarded;
        Access(std::mutex& mutex, V& value) : held_(&mutex, rank), lock_(mutex), value_(&value) {}
        [[no_unique_address]] HeldLock held_;
        std::unique_lock<std::mutex> lock_;
        V* value_;
    };

    Access<T> lock() { return {mutex_, value_}; }
    Access<const T> lock() const { return {mutex_, value_}; }
    T copy() const { return *lock(); }

private:
    mutable std::mutex mutex_;
    T value_;
};

// What may end a waiting call early: a request to stop, or a deadline. Every blocking call takes one.
class Scope {
public:
    static constexpr TimePoint never = TimePoint::max();

    explicit Scope(Clock& clock = system_clock(), std::stop_token stop = {}, TimePoint deadline = never)
        : clock_(&clock), stop_(std::move(stop)), deadline_(deadline) {}

    Scope within(Duration limit) const;  // the same scope, ended at the latest after the limit
    Scope until(TimePoint deadline) const;

    Clock& clock() const { return *clock_; }
    const std::stop_token& stop() const { return stop_; }
    TimePoint deadline() const { return deadline_; }
    Duration remaining() const;
    bool stopping() const { return stop_.stop_requested(); }

    Result<> check() const;                   // fails with `cancelled` or `timed_out` once the scope has ended
    Result<> sleep(Duration duration) const;  // as check(), after the wait

    // Waits until the test holds; the lock guards what it reads, and `changed` is notified when that changes.
    template <class Test>
    Result<> wait(std::unique_lock<std::mutex>& lock, std::condition_variable_any& changed, Test test) const {
        // A stop comes first, or a task whose queue never runs dry would never end.
        while (stopping() || !test()) {
            if (auto ended = check(); !ended) return ended;
            clock_->wait(lock, changed, deadline_, stop_);
        }
        return {};
    }

private:
    Clock* clock_;
    std::stop_token stop_;
    TimePoint deadline_;
};

// Part of a task that can be cancelled by itself; it also ends with the scope that it came from.
class Cancellable {
public:
    explicit Cancellable(const Scope& parent);
    const Scope& scope() const { return scope_; }
    void cancel() { source_.request_stop(); }

private:
    std::stop_source source_;
    std::stop_callback<std::function<void()>> forward_;
    Scope scope_;
};

// A started task. Copies name the same one; letting go of them doesn't end it.
class Task {
public:
    Task() = default;
    void request_stop() const;
    void join() const;  // returns at once when there is none; never called from the task itself
    bool running() const;

private:
    friend class TaskPool;
    struct State;
    explicit Task(std::shared_ptr<State> state) : state_(std::move(state)) {}
    std::shared_ptr<State> state_;
};

// Starts named tasks, each on a thread, and joins them all. An exception that leaves a task is logged once with its
// place and ends only that task. As a member it stands last: its tasks must end before what they use.
class TaskPool {
public:
    explicit TaskPool(Clock& clock = system_clock());
    ~TaskPool();  // stops and joins
    TaskPool(const TaskPool&) = delete;

    Task start(std::string name, std::function<void(Scope&)> body);
    void stop_all();  // asks all to stop and waits for them; later starts do nothing
    std::vector<std::string> running() const;

    Clock& clock() const { return clock_; }

private:
    struct State;
    Clock& clock_;
    std::unique_ptr<State> state_;
};

// Wakes one waiting task; holds one pending wake-up, however often it was raised.
class Signal {
public:
    void raise();
    Result<> wait(const Scope& scope);  // takes the wake-up
    bool take();                        // without waiting

private:
    std::mutex mutex_;
    std::condition_variable_any changed_;
    bool raised_ = false;
};

// The newest of a changing value. Readers see that it changed, and whether the sender is gone.
template <class T>
class Latest {
public:
    explicit Latest(T value = {}) : value_(std::move(value)) {}

    void send(T value) {
        {
            std::lock_guard lock(mutex_);
            value_ = std::move(value);
            ++version_;
        }
        changed_.notify_all();
    }
    void close() {
        {
            std::lock_guard lock(mutex_);
            closed_ = true;
        }
        changed_.notify_all();
    }
    T get() const {
        std::lock_guard lock(mutex_);
        return value_;
    }

    // One reader's place in the sequence of values. What was there when it began counts as seen.
    class Reader {
    public:
        explicit Reader(Latest& latest) : latest_(&latest) {
            std::lock_guard lock(latest.mutex_);
            seen_ = latest.version_;
        }
        // The next value not seen yet; fails with "closed" once the sender is gone and everything was seen.
        Result<T> next(const Scope& scope) {
            std::unique_lock lock(latest_->mutex_);
            TRY(scope.wait(lock, latest_->changed_, [&] { return latest_->version_ != seen_ || latest_->closed_; }));
            if (latest_->version_ == seen_) return fail("closed");
            seen_ = latest_->version_;
            return latest_->value_;
        }

    private:
        Latest* latest_;
        std::uint64_t seen_ = 0;
    };
    Reader reader() { return Reader(*this); }

private:
    mutable std::mutex mutex_;
    std::condition_variable_any changed_;
    T value_;
    std::uint64_t version_ = 0;
    bool closed_ = false;
};

// A bounded queue between tasks.
template <class T>
class Queue {
public:
    explicit Queue(std::size_t capacity = std::numeric_limits<std::size_t>::max()) : capacity_(capacity) {}

    // False when it is full or closed: the caller decides what is lost.
    bool offer(T value) {
        {
            std::lock_guard lock(mutex_);
            if (closed_ || values_.size() >= capacity_) return false;
            values_.push_back(std::move(value));
        }
        changed_.notify_all();
        return true;
    }
    Result<> push(const Scope& scope, T value) {
        {
            std::unique_lock lock(mutex_);
            TRY(scope.wait(lock, changed_, [&] { return closed_ || values_.size() < capacity_; }));
            if (closed_) return fail("closed");
            values_.push_back(std::move(value));
        }
        changed_.notify_all();
        return {};
    }
    // Fails with "closed" once it was closed and is empty.
    Result<T> pop(const Scope& scope) {
        std::unique_lock lock(mutex_);
        TRY(scope.wait(lock, changed_, [&] { return closed_ || !values_.empty(); }));
        if (values_.empty()) return fail("closed");
        T value = std::move(values_.front());
        values_.pop_front();
        lock.unlock();
        changed_.notify_all();
        return value;
    }
    std::optional<T> take() {
        std::unique_lock lock(mutex_);
        if (values_.empty()) return {};
        T value = std::move(values_.front());
        values_.pop_front();
        lock.unlock();
        changed_.notify_all();
        return value;
    }
    void close() {
        {
            std::lock_guard lock(mutex_);
            closed_ = true;
        }
        changed_.notify_all();
    }
    std::size_t size() const {
        std::lock_guard lock(mutex_);
        return values_.size();
    }

private:
    mutable std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<T> values_;
    std::size_t capacity_;
    bool closed_ = false;
};

// A number of permits; one goes back when its Permit ends.
class Semaphore {
public:
    class Permit {
    public:
        Permit(Permit&& other) noexcept : owner_(std::exchange(other.owner_, nullptr)) {}
        ~Permit();

    private:
        friend Semaphore;
        explicit Permit(Semaphore& owner) : owner_(&owner) {}
        Semaphore* owner_;
    };

    explicit Semaphore(int permits) : free_(permits) {}
    Result<Permit> acquire(const Scope& scope);
    std::optional<Permit> try_acquire();

private:
    std::mutex mutex_;
    std::condition_variable_any changed_;
    int free_;
};

// A beat: the first one comes at once.
class Interval {
public:
    enum class Late { skip, catch_up };  // what happens to beats that nobody waited for
    Interval(Clock& clock, Duration period, Late late = Late::skip);
    bool wait(const Scope& scope);  // false when the scope has ended
    TimePoint next() const { return next_; }

private:
    Clock& clock_;
    Duration period_;
    Late late_;
    TimePoint next_;
};

// Runs something when a block ends, however it ends.
template <class F>
class AtExit {
public:
    explicit AtExit(F run) : run_(std::move(run)) {}
    AtExit(const AtExit&) = delete;
    ~AtExit() {
        if (armed_) run_();
    }
    void disarm() { armed_ = false; }

private:
    F run_;
    bool armed_ = true;
};

}
