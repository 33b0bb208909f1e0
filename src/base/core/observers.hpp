#pragma once
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <utility>
#include <vector>

namespace tarnivel {

// Calls that go up: declared low, connected in app/setup, called in the order in which they were added. Nobody is
// called under the lock, so an observer may add others.
template <class... A>
class Observers {
public:
    void add(std::function<void(A...)> observer) {
        std::lock_guard lock(mutex_);
        auto next = std::make_shared<List>(*observers_);
        next->push_back(std::move(observer));
        observers_ = std::move(next);
    }
    void notify(A... arguments) const {
        std::shared_ptr<const List> observers;
        {
            std::lock_guard lock(mutex_);
            observers = observers_;
        }
        for (const auto& observer : *observers) observer(arguments...);
    }

private:
    using List = std::vector<std::function<void(A...)>>;
    mutable std::mutex mutex_;
    std::shared_ptr<const List> observers_ = std::make_shared<List>();
};

// What must happen before the program ends, in this order, once: exit, restart and the hand-over to an installer
// share it.
class ShutdownSteps {
public:
    void add(std::string name, std::function<void()> step);
    // A later call waits for the first and does nothing more; one from within a step returns at once.
    void run();

private:
    std::mutex mutex_;
    std::condition_variable finished_;
    std::vector<std::pair<std::string, std::function<void()>>> steps_;
    enum class State { waiting, running, done } state_ = State::waiting;
    std::thread::id runner_;
};

}
