/*
 * Turns the rectangles that the recognition found into the geometry of the overlay. The capture
 * region named by the cards picks a monitor, and that monitor's scale turns physical pixels into
 * logical ones. Each card then gives an entry with logical rectangles and a summary with its
 * physical ones. The band over the cards is worked out once from each of the two lists, so that
 * its margins fit the units of either. Cards without a usable rectangle drop out on the way and
 * don't spoil the rest.
 */
#include "services/mayhem/overlay_geometry.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "platform/system/panel_scale.hpp"

namespace tarnivel::mayhem {

namespace {

struct Rect {
    double x = 0, y = 0, width = 0, height = 0;

    Json json() const { return Json::object({{"x", x}, {"y", y}, {"width", width}, {"height", height}}); }
};

// Nothing unless all four are numbers and both sizes are above zero. Written as `!(… > 0)`, the
// test also turns away NaN, which `<= 0` would let through.
std::optional<Rect> rect_of(const Json& value) {
    const auto x = value["x"].as_f64(), y = value["y"].as_f64();
    const auto width = value["width"].as_f64(), height = value["height"].as_f64();
    if (!x || !y || !width || !height || !(*width > 0) || !(*height > 0)) return {};
    return Rect{*x, *y, *width, *height};
}

Rect whole(double x, double y, double width, double height) {
    return {std::round(x), std::round(y), std::max(std::round(width), 1.0), std::max(std::round(height), 1.0)};
}

// The result refers into `value`, so it must not outlive it.
const Json& first_object(const Json& value, std::initializer_list<const char*> keys) {
    for (const char* key : keys)
        if (value[key].is_object()) return value[key];
    return value["none"];
}

const Json& card_rect(const Json& card) { return first_object(card, {"absoluteRect", "rawRect"}); }

// What tells later how a card was found and read
constexpr const char* diagnostics[] = {"captureBackend",     "capturePreference",  "configuredOcrEngine",
                                       "detectorConfidence", "detectorSearchRect", "detectorTimings",
                                       "ocrVariant"};

std::optional<Json> slot_geometry_entry(const MayhemOfferSlot& slot, double scale) {
    const auto absolute = scale_rect_to_logical(card_rect(slot.raw), scale);
    const auto effective = scale_rect_to_logical(slot.raw["effectiveRect"], scale);
    // One of the two is enough for an entry; the other is then stored as nothing.
    if (!absolute && !effective) return {};
    Json entry = Json::object({{"offeredIndex", slot.index},
                               {"name", slot.label},
                               {"ratingRect", scale_rect_to_logical(slot.raw["ratingRect"], scale)},
                               {"absoluteRect", absolute},
                               {"effectiveRect", effective},
                               {"ocrText", slot.ocr_text},
                               {"ocrConfidence", slot.ocr_confidence},
                               {"slotSource", slot.source()}});
    for (const char* key : diagnostics)
        if (const Json* value = slot.raw.find(key)) entry.set(key, *value);
    return entry;
}

// Unscaled, and checked only for being objects. One with missing numbers still gets in here, and
// `rect_of` passes over it when the band is measured.
std::optional<Json> slot_rect_summary(const MayhemOfferSlot& slot) {
    const Json &absolute = card_rect(slot.raw), &effective = slot.raw["effectiveRect"];
    if (!absolute.is_object() && !effective.is_object()) return {};
    return Json::object(
        {{"ratingRect", slot.raw["ratingRect"]}, {"absoluteRect", absolute}, {"effectiveRect", effective}});
}

// The first card that names a region decides, even when what it names is none.
Json capture_region(const OfferSlots& slots) {
    for (const MayhemOfferSlot& slot : slots)
        if (const Json* region = slot.raw.find("captureBounds")) return region->is_object() ? *region : Json();
    return {};
}

// The monitor that holds the middle of the region decides: x 1920 with width 2560 has its middle
// at 3200. Right and lower edges are exclusive, so a point on the border of two neighbours belongs
// to just one.
double scale_at(const Json& region, const std::vector<Monitor>& monitors) {
    const auto number = [&](const char* key) { return region[key].as_f64().value_or(0); };
    const double x = number("x") + number("width") / 2, y = number("y") + number("height") / 2;
    const auto holds = [&](const Monitor& monitor) {
        const Bounds& at = monitor.bounds;
        return x >= at.x && x < at.x + at.width && y >= at.y && y < at.y + at.height;
    };
    auto monitor = region.is_object() ? std::ranges::find_if(monitors, holds) : monitors.end();
    // Without a region, or with its middle on no monitor, the primary one serves, and without that
    // a scale of 1.
    if (monitor == monitors.end()) monitor = std::ranges::find_if(monitors, &Monitor::primary);
    return monitor != monitors.end() && monitor->scale > 0 ? monitor->scale : 1;
}

}

// At scale 1.5, a rectangle at 300, 150 of 450 by 600 becomes one at 200, 100 of 300 by 400.
std::optional<Json> scale_rect_to_logical(const Json& value, double scale) {
    const auto rect = rect_of(value);
    if (!rect) return {};
    const double s = scale > 0 ? scale : 1;
    return whole(rect->x / s, rect->y / s, rect->width / s, rect->height / s).json();
}

// At scale 1, a card at y 200 with height 500 has its `end` at 692 and `top` at 528. With the
// margins the band runs from 516 to 732, if the region reaches that far.
std::optional<Json> overlay_bounds_over_cards(const Json& region, const Json& cards, double scale) {
    const auto frame = rect_of(region);
    if (!frame) return {};
    const double s = std::isfinite(scale) && scale > 0 ? scale : 1;
    const double margin = 12 * s;

    constexpr double none = std::numeric_limits<double>::infinity();
    double top = none, left = none, right = -none, bottom = -none;
    for (const Json& card : cards.items()) {
        const auto rect = rect_of(first_object(card, {"absoluteRect", "rawRect", "effectiveRect"}));
        if (!rect) continue;
        const double end = rect->y + rect->height - 8 * s;
        top = std::min(top, end - 164 * s);
        const auto rating = card["ratingRect"]["y"].as_f64();
        // A rating in the lower part of the card can raise the band but not lower it. For the card
        // above, one at y 500 lies below the limit of 475 and lifts `top` from 528 to 500.
        if (rating && *rating >= rect->y + 0.55 * rect->height && *rating < end) top = std::min(top, *rating);
        left = std::min(left, rect->x);
        right = std::max(right, rect->x + rect->width);
        bottom = std::max(bottom, end);
    }
    if (top == none) return {};

    const double from_x = std::max(frame->x, left - margin), to_x = std::min(frame->x + frame->width, right + margin);
    const double from_y = std::max(frame->y, top - margin);
    const double to_y = std::min(frame->y + frame->height, bottom + margin + 28 * s);
    // Cards outside the region leave nothing after the cut. Without this test `whole` would make a
    // strip of one pixel from a negative size.
    if (from_x >= to_x || from_y >= to_y) return {};
    return whole(from_x, from_y, to_x - from_x, to_y - from_y).json();
}

Json build_overlay_geometry(const OfferSlots& slots, const std::vector<Monitor>& monitors) {
    const Json region = capture_region(slots);
    const double scale = scale_at(region, monitors);
    Json logical = Json::array(), physical = Json::array();
    for (const MayhemOfferSlot& slot : slots) {
        if (auto entry = slot_geometry_entry(slot, scale)) logical.push(*std::move(entry));
        if (auto summary = slot_rect_summary(slot)) physical.push(*std::move(summary));
    }
    const auto viewport = scale_rect_to_logical(region, scale);
    // A braced list is evaluated in order, so `logical` may be moved from only in its last member.
    return Json::object({{"source", geometry_source},
                         {"interactive", false},
                         {"viewportBounds", viewport},
                         {"overlayBounds", viewport ? overlay_bounds_over_cards(*viewport, logical, 1) : std::nullopt},
                         {"overlayPhysicalBounds", overlay_bounds_over_cards(region, physical, scale)},
                         {"slotRects", logical},
                         {"templateSlotRects", logical},
                         {"cards", std::move(logical)}});
}

Json build_overlay_geometry(const OfferSlots& slots) {
    return build_overlay_geometry(slots, list_monitors_for_panels().value_or(std::vector<Monitor>()));
}

}
