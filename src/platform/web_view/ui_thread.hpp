#pragma once
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include "base/core/async.hpp"

namespace tarnivel {

// Runs what arrives at the edge of the user-interface thread. What it throws is reported and ends there: the libraries
// below can't carry exceptions.
void guarded(const std::function<void()>& work);

// The queue of the user-interface thread. Two kinds of work stand in it, in the order of their coming: tasks, which
// are anybody's code and only run from the main loop, and requests, which change windows and call nobody. A request
// that is made on this thread is carried out at once, after those that others made before it.
class UiThread {
public:
    UiThread() : thread_(std::this_thread::get_id()) {}
    UiThread(const UiThread&) = delete;

    bool is_current() const { return std::this_thread::get_id() == thread_; }

    void post(std::function<void()> task) { add({std::move(task), false}); }
    void request(std::function<void()> request);
    Result<> call(const Scope& scope, const std::function<void()>& work);

    void open();   // the main loop is there: until now everything waited
    void close();  // drops what is left, and everything that still comes

private:
    struct Entry {
        std::function<void()> run;
        bool is_request = false;
    };
    void add(Entry entry);
    void wake();
    void run_waiting();
    void run_requests();

    const std::thread::id thread_;
    std::mutex mutex_;
    std::deque<Entry> waiting_;
    enum class Phase { early, running, closed } phase_ = Phase::early;
    unsigned source_ = 0;
};

}
