/*
 * Decides from the wish, the present state and earlier failures whether the mouse hook is
 * installed, removed or left alone.
 */
#include "services/overlays/pointer/hook_lifecycle.hpp"
#include <algorithm>
#include <array>

namespace tarnivel::overlays {

namespace {
constexpr std::array<Duration, 3> pauses{250ms, 1s, 3s};
constexpr int most_failures = 3;
}

HookLifecycle::Action HookLifecycle::decide_hook_request(bool wanted, bool installed, bool owns_press, TimePoint now) {
    if (wanted_ != wanted) {
        wanted_ = wanted;
        record_hook_request_success();
    }
    if (wanted == installed) return Action::none;
    if (installed && owns_press) return Action::hold;
    if (failures_ > most_failures || (retry_at_ && now < *retry_at_)) return Action::none;
    return wanted ? Action::install : Action::remove;
}

void HookLifecycle::record_hook_request_failure(TimePoint now) {
    // With failures_ at 0, 1, 2 and 3 the pauses are 250 ms, 1 s, 3 s and 3 s. The fourth failure
    // brings it to 4, and then no time is late enough.
    retry_at_ = now + pauses[std::min(static_cast<std::size_t>(failures_), pauses.size() - 1)];
    ++failures_;
}

void HookLifecycle::record_hook_request_success() {
    failures_ = 0;
    retry_at_.reset();
}

}
