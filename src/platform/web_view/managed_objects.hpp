#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <typeindex>
#include <vector>
#include "base/core/failures.hpp"

namespace tarnivel {

// The objects that live as long as the application, one of each type, found by their type from any thread. They end in
// the opposite order of their coming.
class ManagedObjects {
public:
    ManagedObjects() = default;
    ManagedObjects(const ManagedObjects&) = delete;
    ~ManagedObjects() {
        while (!order_.empty()) order_.pop_back();
    }

    // False when there is one of this type already; the first one stays.
    template <class T>
    bool manage(std::shared_ptr<T> object) {
        std::lock_guard lock(mutex_);
        if (!objects_.try_emplace(typeid(T), object.get()).second) return false;
        order_.push_back(std::move(object));
        return true;
    }

    // The same for an object that somebody else owns
    template <class T>
    bool lend(T& object) {
        return manage(std::shared_ptr<T>(&object, [](T*) {}));
    }

    template <class T>
    T* find() const {
        std::lock_guard lock(mutex_);
        auto found = objects_.find(typeid(T));
        return found == objects_.end() ? nullptr : static_cast<T*>(found->second);
    }

    // For what set-up has always registered by then; anything else is a defect.
    template <class T>
    T& get() const {
        if (T* object = find<T>()) return *object;
        panic(std::string("no managed object of type ") + typeid(T).name());
    }

private:
    mutable std::mutex mutex_;
    std::map<std::type_index, void*> objects_;
    std::vector<std::shared_ptr<void>> order_;
};

}
