/*
 * Judges icon boxes from JSON entries by their size and overlap, in the minimap's own pixels. Both
 * size checks go through icon_inside, which parses the box and sets the lower bound; they differ
 * in the upper one, and the presence check also needs a point on the map. entry_covers says no
 * when either box can't be parsed.
 */
#include "coach/facts/minimap_icons.hpp"
#include <algorithm>

namespace tarnivel::coach {

namespace {

using evidence::PixelBox;

double mean_side(const PixelBox& box) { return (box.width() + box.height()) / 2; }

// On a minimap 300 pixels wide icons measure from 7.5 to 42; below a width of 240 the floor of 6
// applies.
double smallest_icon(const PixelBox& minimap) { return std::max(0.025 * minimap.width(), 6.0); }
double largest_icon(const PixelBox& minimap) { return 0.14 * minimap.width(); }

std::optional<PixelBox> icon_inside(const Json& entry, const PixelBox& minimap) {
    const auto icon = evidence::parse_minimap_box(entry["bbox_minimap"]);
    const bool is_inside = icon && icon->x2 <= minimap.width() && icon->y2 <= minimap.height() &&
                           mean_side(*icon) >= smallest_icon(minimap);
    return is_inside ? icon : std::nullopt;
}

}

bool is_doubtful_icon(const Json& icon) {
    const double confidence = icon["confidence"].as_f64().value_or(0);
    return confidence > 0 && confidence < sure_icon;
}

bool presence_icon_plausible(const Json& entry, const PixelBox& minimap) {
    const auto icon = icon_inside(entry, minimap);
    return icon && mean_side(*icon) <= largest_icon(minimap) && evidence::entry_minimap_point(entry);
}

// With a width of 40 the usual limit would be 5.6, below the floor of 6, so 7 is used.
std::optional<PixelBox> occlusion_icon_box(const Json& entry, const PixelBox& minimap) {
    const auto icon = icon_inside(entry, minimap);
    // On a tiny minimap the smallest icons would be too large already.
    const double largest = std::max(largest_icon(minimap), smallest_icon(minimap) + 1);
    return icon && mean_side(*icon) <= largest ? icon : std::nullopt;
}

bool box_covers(const PixelBox& hidden, const PixelBox& above) {
    const double x = (hidden.x1 + hidden.x2) / 2, y = (hidden.y1 + hidden.y2) / 2;
    if (x < above.x1 || x > above.x2 || y < above.y1 || y > above.y2) return false;
    // Neither side can be negative, because the hidden box's middle lies within the other.
    const double width = std::min(hidden.x2, above.x2) - std::max(hidden.x1, above.x1);
    const double height = std::min(hidden.y2, above.y2) - std::max(hidden.y1, above.y1);
    return width * height >= 0.25 * hidden.width() * hidden.height();
}

bool entry_covers(const Json& hidden, const Json& above) {
    const auto below = evidence::parse_minimap_box(hidden["bbox_minimap"]);
    const auto top = evidence::parse_minimap_box(above["bbox_minimap"]);
    return below && top && box_covers(*below, *top);
}

}
