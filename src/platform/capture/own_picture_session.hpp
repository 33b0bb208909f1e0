#pragma once
#include "base/core/async.hpp"
#include "platform/capture/picture_source.hpp"
#include "platform/capture/region.hpp"

namespace tarnivel {

// Keeps the source of one window's own pictures from one capture to the next, but not while none come: it costs the
// game a copy of each frame.
class OwnPictureSession {
public:
    explicit OwnPictureSession(Clock& clock) : tasks_(clock) {}

    Captured<BgrFrame> capture(const CaptureTarget& target, const ClientRegion& region, CaptureReport& report);
    void reset() { state_.lock()->open.reset(); }
    bool set_identity(std::uint64_t identity);  // whether it is another one, which gets a session of its own
    bool is_open() const { return state_.lock()->open.has_value(); }

private:
    struct Open {
        std::unique_ptr<PictureSource> pictures;
        CaptureTarget target;
        std::uint64_t generation = 0;
        TimePoint created_at;
    };
    struct State {
        std::optional<Open> open;
        std::uint64_t identity = 0, generation = 0;
        TimePoint last_used;
        bool watched = false;
    };
    struct Pass;
    static bool fits(const Open& open, const CaptureTarget& target);
    Captured<BgrFrame> take(State& state, const CaptureTarget& target, const ClientRegion& region, Pass& pass);
    void close_when_idle(const Scope& scope);

    Guarded<State> state_;
    TaskPool tasks_;
};

}
