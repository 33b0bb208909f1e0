#include "services/companion/interactive_regions.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::size_t most_regions = 24, longest_name = 48;
constexpr double largest_padding = 48, click_margin = 12;
constexpr double first_pixel = -200, largest = 2400;

std::string region_name(std::string_view name) { return std::string(first_characters(trim(name), longest_name)); }

double margin(const InteractiveRegion& region) { return click_margin + region.padding.value_or(0); }

Bounds area_around(const InteractiveRegion& region, double margin) {
    const int left = static_cast<int>(std::floor(region.x - margin)),
              top = static_cast<int>(std::floor(region.y - margin));
    return {left, top, static_cast<int>(std::ceil(region.x + region.width + margin)) - left,
            static_cast<int>(std::ceil(region.y + region.height + margin)) - top};
}

}

std::vector<InteractiveRegion> read_interactive_regions(const Json& list) {
    std::vector<InteractiveRegion> regions;
    for (const Json& region : list.items())
        regions.push_back({.id = std::string(text_of(region["id"])),
                           .kind = std::string(text_of(region["kind"])),
                           .x = region["x"].as_f64().value_or(NAN),
                           .y = region["y"].as_f64().value_or(NAN),
                           .width = region["width"].as_f64().value_or(NAN),
                           .height = region["height"].as_f64().value_or(NAN),
                           .padding = region["padding"].as_f64()});
    return regions;
}

std::vector<InteractiveRegion> sanitize_interactive_regions(std::vector<InteractiveRegion> regions) {
    std::vector<InteractiveRegion> kept;
    for (InteractiveRegion& region : regions) {
        if (kept.size() == most_regions) break;
        const bool has_place = std::isfinite(region.x) && std::isfinite(region.y) && std::isfinite(region.width) &&
                               std::isfinite(region.height) && region.width >= 1 && region.height >= 1;
        region.id = region_name(region.id);
        region.kind = region_name(region.kind);
        if (!has_place || region.id.empty() || region.kind.empty()) continue;

        if (region.padding) region.padding = std::fmin(largest_padding, std::fmax(0, *region.padding));
        region.x = std::clamp(region.x, first_pixel, largest);
        region.y = std::clamp(region.y, first_pixel, largest);
        region.width = std::min(region.width, largest);
        region.height = std::min(region.height, largest);
        kept.push_back(std::move(region));
    }
    return kept;
}

bool takes_click(const InteractiveRegion& region, LogicalPosition point) {
    const double around = margin(region);
    return point.x >= region.x - around && point.x <= region.x + region.width + around &&
           point.y >= region.y - around && point.y <= region.y + region.height + around;
}

Bounds clickable_area(const InteractiveRegion& region) { return area_around(region, margin(region)); }
Bounds visible_area(const InteractiveRegion& region) { return area_around(region, 0); }

}
