/*
 * Keeps a server's connections within a limit of number and one of unfinished bytes. The call that
 * passes a limit picks a victim and takes it off the list under the mutex. The victim's end
 * function is copied there and called after the lock is released, when its place may already be
 * gone.
 */
#include "platform/net/connections.hpp"
#include <algorithm>

namespace tarnivel {

std::unique_ptr<Connections::Place> Connections::enter(Stage stage, std::function<void()> end) {
    std::unique_ptr<Place> place(new Place(*this, stage, std::move(end)));
    std::function<void()> end_other;
    {
        std::lock_guard lock(mutex_);
        if (places_.size() >= most_) {
            Place& silent = **std::ranges::min_element(
                places_, {}, [](const Place* any) { return std::pair(any->stage_, any->last_heard_.load()); });
            end_other = silent.end_;
            forget(silent);
        }
        places_.push_back(place.get());
    }
    if (end_other) end_other();
    return place;
}

void Connections::leave(const Place& place) {
    std::lock_guard lock(mutex_);
    forget(place);
}

void Connections::count_unfinished(Place& place, std::size_t bytes) {
    std::function<void()> end_largest;
    {
        std::lock_guard lock(mutex_);
        if (!forget(place)) return;  // it has been ended, and will hear of it soon
        // With 500 bytes in all and 100 of them from here, forget() has left 400; a new count of
        // 250 makes 650.
        place.unfinished_ = bytes;
        unfinished_ += bytes;
        places_.push_back(&place);
        if (unfinished_ > most_unfinished_) {
            const Place& largest = **std::ranges::max_element(places_, {}, &Place::unfinished_);
            end_largest = largest.end_;
            forget(largest);
        }
    }
    if (end_largest) end_largest();
}

bool Connections::forget(const Place& place) {
    // A place that was ended is forgotten once more when it is destroyed; its bytes must not be
    // subtracted twice.
    if (std::erase(places_, &place) == 0) return false;
    unfinished_ -= place.unfinished_;
    return true;
}

}
