/*
 * Collects named steps and runs them once, in the order in which they were added. The first caller
 * of run() does the work; other threads that call it wait until the state is done.
 */
#include "base/core/observers.hpp"
#include "base/core/failures.hpp"

namespace tarnivel {

void ShutdownSteps::add(std::string name, std::function<void()> step) {
    std::lock_guard lock(mutex_);
    steps_.emplace_back(std::move(name), std::move(step));
}

void ShutdownSteps::run() {
    std::unique_lock lock(mutex_);
    if (state_ != State::waiting) {
        // A step may itself lead back into run(). Its thread must not wait here, as it would wait
        // for itself.
        if (runner_ != std::this_thread::get_id()) finished_.wait(lock, [this] { return state_ == State::done; });
        return;
    }
    state_ = State::running;
    runner_ = std::this_thread::get_id();
    // Taken out under the lock and run without it, so a step can call back into this object
    // without blocking.
    const auto steps = std::move(steps_);
    lock.unlock();

    // A step that fails must not keep the later ones from saving what they have.
    for (const auto& [name, step] : steps) {
        try {
            step();
        } catch (...) {
            report_current_failure("shutdown step " + name);
        }
    }
    lock.lock();
    state_ = State::done;
    lock.unlock();
    finished_.notify_all();
}

}
