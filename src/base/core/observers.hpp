#pragma once
#include <functional>
#include <memory>
#include <mutex>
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

}
