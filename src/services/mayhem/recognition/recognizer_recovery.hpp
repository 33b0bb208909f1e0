#pragma once
#include <optional>
#include "base/core/clock.hpp"

namespace tarnivel::mayhem {

// Decides when a reader of texts that fails is made anew, and leaves it alone for some seconds then.
class RecognizerRecovery {
public:
    bool can_run(TimePoint now) const { return !resume_at_ || now >= *resume_at_; }
    void clear() { *this = {}; }

    // True: make it anew. A failed call may be the picture's fault; three in a row aren't.
    bool note_failure(TimePoint now, bool force) {
        if (++failures_ < 3 && !force) return false;
        failures_ = 0;
        resume_at_ = now + std::chrono::seconds(5);
        return true;
    }

private:
    std::optional<TimePoint> resume_at_;
    int failures_ = 0;
};

}
