#pragma once
#include <optional>
#include "base/core/clock.hpp"

namespace tarnivel::overlays {

// Whether the mouse is followed: only while there is something to click. What fails is tried again, later each time,
// and after four failures not before the wish has changed.
class HookLifecycle {
public:
    enum class Action { none, install, remove, hold };  // hold: kept for a press that isn't released yet
    Action decide_hook_request(bool wanted, bool installed, bool owns_press, TimePoint now);

    void record_hook_request_failure(TimePoint now);
    void record_hook_request_success();

private:
    std::optional<bool> wanted_;
    int failures_ = 0;
    std::optional<TimePoint> retry_at_;
};

}
