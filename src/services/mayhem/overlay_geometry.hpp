#pragma once
#include "platform/system/monitors.hpp"
#include "services/mayhem/offer_slots.hpp"

// Where the offered cards lie on the screen, and the part of it that the overlay covers: a band over their lower ends.
namespace tarnivel::mayhem {

inline constexpr std::string_view geometry_source = "ocr_cards";

// Rectangles are objects with x, y, width and height; the recognition's are in physical pixels.
Json build_overlay_geometry(const OfferSlots& slots, const std::vector<Monitor>& monitors);
Json build_overlay_geometry(const OfferSlots& slots);  // on the monitors that are there

// The steps
std::optional<Json> scale_rect_to_logical(const Json& rect, double scale);
std::optional<Json> overlay_bounds_over_cards(const Json& region, const Json& cards, double scale);

}
