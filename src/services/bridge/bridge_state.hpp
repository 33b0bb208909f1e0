#pragma once
#include <memory>
#include <mutex>
#include <utility>
#include "base/core/async.hpp"
#include "base/game/game_phase.hpp"
#include "platform/web_view/managed_objects.hpp"

namespace tarnivel::bridge {

struct BridgeInner;

// What the native subsystems share while the program runs. The League client's own word is one record, because it must
// change together; only those who include its header are compiled anew when it changes. What an area keeps beside it is
// a record in that area's header, with a lock of its own.
// Lock order: recording runtime, connection_update_lock, inner, settings document. An area's record is the last one
// taken.
class BridgeState {
public:
    explicit BridgeState(Clock& clock = system_clock());
    BridgeState(const BridgeState&) = delete;

    // A guarded record whose type may still be unknown here
    template <class T>
    class Record {
    public:
        auto lock() { return value_->lock(); }
        auto lock() const { return std::as_const(*value_).lock(); }

    private:
        friend BridgeState;
        std::shared_ptr<Guarded<T>> value_;
    };
    Record<BridgeInner> inner;  // services/bridge/bridge_inner.hpp

    // The record of this type; it begins when it is first asked for.
    template <class T>
    const Guarded<T>& area() const {
        if (!areas_.find<Guarded<T>>()) areas_.manage(std::make_shared<Guarded<T>>());
        return areas_.get<Guarded<T>>();
    }
    template <class T>
    Guarded<T>& area() {
        return const_cast<Guarded<T>&>(std::as_const(*this).template area<T>());
    }

    std::mutex connection_update_lock;  // orders connection changes and Mayhem refreshes; guards nothing else
    Signal scoreboard_key_notify;       // for the overlays: a key or the phase has changed
    Latest<GamePhase> phase_news;       // the League client's phase, whenever it becomes another one

    Clock& clock() const { return clock_; }

private:
    Clock& clock_;
    mutable ManagedObjects areas_;
};

}
