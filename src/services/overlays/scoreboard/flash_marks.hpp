#pragma once
#include <vector>
#include "base/core/clock.hpp"
#include "services/overlays/scoreboard/scoreboard_clicks.hpp"

namespace tarnivel::overlays {

// Clicks that were dealt with a moment ago: another one at the same place says the same.
class FlashMarks {
public:
    using Point = ScoreboardPointerEvent::Point;

    void record_flash_mark(WindowId window, Point point, int radius, TimePoint now);
    bool is_recent_flash_mark(WindowId window, Point point, TimePoint pressed_at, TimePoint now);
    void prune_flash_marks(TimePoint now);

private:
    struct FlashMark {
        TimePoint at;
        WindowId window = 0;
        Point point;
        int radius = 0;
    };
    std::vector<FlashMark> marks_;  // the oldest first
};

inline bool lies_near(ScoreboardPointerEvent::Point a, ScoreboardPointerEvent::Point b, int radius) {
    return std::abs(a.x - b.x) <= radius && std::abs(a.y - b.y) <= radius;
}

}
