/*
 * Keeps a short list of clicks that were dealt with and tells whether another one repeats them;
 * recording and asking both drop marks older than four seconds first.
 */
#include "services/overlays/scoreboard/flash_marks.hpp"
#include <algorithm>

namespace tarnivel::overlays {

void FlashMarks::record_flash_mark(WindowId window, Point point, int radius, TimePoint now) {
    constexpr std::size_t most = 8;
    prune_flash_marks(now);
    const FlashMark mark{now, window, point, std::clamp(radius, 11, 28)};
    const auto known = std::ranges::find_if(marks_, [&](const FlashMark& each) {
        return each.window == window && lies_near(each.point, point, mark.radius);
    });
    if (known != marks_.end()) {
        *known = mark;
        return;
    }
    // At the limit the front one gives way.
    if (marks_.size() == most) marks_.erase(marks_.begin());
    marks_.push_back(mark);
}

bool FlashMarks::is_recent_flash_mark(WindowId window, Point point, TimePoint pressed_at, TimePoint now) {
    prune_flash_marks(now);
    return std::ranges::any_of(marks_, [&](const FlashMark& mark) {
        // Measured from the press, so a click that waited long in the queue still counts as a
        // repeat, as does one pressed before the mark was made.
        return mark.window == window && lies_near(mark.point, point, mark.radius) && pressed_at - mark.at < 1500ms;
    });
}

void FlashMarks::prune_flash_marks(TimePoint now) {
    std::erase_if(marks_, [&](const FlashMark& mark) { return now - mark.at > 4s; });
}

}
