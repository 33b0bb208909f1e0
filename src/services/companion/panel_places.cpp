/*
 * Works out where a panel stands around the figure. Each function builds a Room, which shrinks the
 * wanted size to the area and knows the positions beside the figure, then picks a side and lets
 * Room::at() push the result inside of the margins. The figure may be covered when no side has
 * enough room.
 */
#include "services/companion/panel_places.hpp"
#include <algorithm>

namespace tarnivel::companion {

namespace {

constexpr double panel_margin = 12, gap = 10;
constexpr double eye_level = 0.58;  // of the figure's height

// Where something may begin along one axis
struct Span {
    double first, last;

    // The last place is never before the first, as std::clamp requires. With from 0, room 100 and
    // size 90 both are 12, and the panel overlaps the far margin.
    Span(double from, double room, double size)
        : first(from + panel_margin), last(std::max(from + room - size - panel_margin, first)) {}
    double fit(double wanted) const { return std::clamp(wanted, first, last); }
};

struct Room {
    Room(const LogicalRect& anchor, const LogicalRect& area, LogicalSize wanted)
        : width(size_in(area.width, wanted.width)),
          height(size_in(area.height, wanted.height)),
          x(area.x, area.width, width),
          y(area.y, area.height, height),
          left(anchor.x - width - gap),
          right(anchor.x + anchor.width + gap) {}

    bool fits_left() const { return left >= x.first; }
    bool fits_right() const { return right <= x.last; }
    LogicalRect at(double wanted_x, double wanted_y) const { return {x.fit(wanted_x), y.fit(wanted_y), width, height}; }

    // Declared before the spans and the side positions because those are computed from them, and
    // members are initialised in this order.
    double width, height;
    Span x, y;
    double left, right;  // where it would begin beside the figure

private:
    // At least 1, even in an area smaller than its margins. A wanted 400 in a room of 300 gives
    // 276.
    static double size_in(double room, double wanted) {
        return std::min(std::max(wanted, 1.0), std::max(room - 2 * panel_margin, 1.0));
    }
};

}

PanelPlace place_panel_beside_anchor(const LogicalRect& anchor, const LogicalRect& area, LogicalSize wanted) {
    const Room room(anchor, area, wanted);
    // Left is preferred: right is taken only if it fits and left does not. If neither fits, at()
    // moves the left position into the area.
    const bool right = room.fits_right() && !room.fits_left();
    return {room.at(right ? room.right : room.left, anchor.y + eye_level * anchor.height - room.height / 2),
            right ? "right" : "left"};
}

PanelPlace place_menu_panel(const LogicalRect& anchor, const LogicalRect& area, LogicalSize wanted) {
    const Room room(anchor, area, wanted);
    const double centre = anchor.x + anchor.width / 2;
    bool left = room.fits_left();
    // If just one side fits, it is already chosen. If both do, the menu goes towards the middle of
    // the area; if neither does, to the side with more room.
    if (left == room.fits_right())
        left =
            left ? centre >= area.x + area.width / 2 : anchor.x - room.x.first >= room.x.last - anchor.x - anchor.width;
    // A figure in the upper half shares its top edge with the menu, one in the lower half its
    // bottom edge, so the menu extends towards the middle.
    const bool is_high = anchor.y + anchor.height / 2 < area.y + area.height / 2;
    return {room.at(left ? room.left : room.right, is_high ? anchor.y : anchor.y + anchor.height - room.height)};
}

PanelPlace place_reply_panel(const LogicalRect& anchor, const LogicalRect& area, LogicalSize wanted) {
    const Room room(anchor, area, wanted);
    const double above = anchor.y - room.height - gap, below = anchor.y + anchor.height + gap;
    const bool has_more_below = room.y.last - anchor.y - anchor.height > anchor.y - room.y.first;
    // Above unless it does not fit there; then below, if it fits or at least has more room.
    const bool goes_below = above < room.y.first && (below <= room.y.last || has_more_below);
    return {room.at(anchor.x + (anchor.width - room.width) / 2, goes_below ? below : above),
            goes_below ? "below" : "above"};
}

}
