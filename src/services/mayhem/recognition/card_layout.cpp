/*
 * Computes where the cards and their name lines lie in a window, scaling a fixed layout by the
 * window's height. Each card keeps its unclipped rectangle, from which the visible part and the
 * name band are derived, also after a move. The results then serve to choose what to capture and
 * to cut pieces from the picture.
 */
#include "services/mayhem/recognition/card_layout.hpp"
#include <algorithm>
#include <cmath>
#include <limits>

namespace tarnivel::mayhem {

namespace {

// The cards are laid out for a window of this height, and scaled with it.
constexpr float reference_height = 1440, least_scale = 0.25F;
constexpr float card_width = 430, card_height = 688, card_top = 236, card_pitch = 474;

int rounded(float value) {
    constexpr float most = 2'147'483'520;  // the largest that an int holds too
    // Converting NaN or a float out of range to int is undefined, hence both guards.
    return std::isnan(value) ? 0 : int(std::round(std::clamp(value, -most, most)));
}

// Takes the raw card, as a clipped one would shift and shrink the band. A card of 215 by 344 has
// its band at 37, 148 from its corner, 142 by 26 in size.
Bounds card_name_band(const Bounds& card, ClientSize client) {
    const float across = float(card.width) / card_width, down = float(card.height) / card_height;
    return clamp_rect(
        {card.x + rounded(73 * across), card.y + rounded(296 * down), rounded(284 * across), rounded(52 * down)},
        client);
}

OfferCard card_at(const Bounds& raw, ClientSize client) {
    return {raw, clamp_rect(raw, client), card_name_band(raw, client)};
}

}

// What lies beyond an edge is cut off, not pushed inside: x -50 with width 100 becomes x 0 with
// width 50. A rectangle wholly outside leaves one pixel at the nearest edge.
Bounds clamp_rect(const Bounds& rect, ClientSize client) {
    const int x = std::clamp(rect.x, 0, std::max(client.width - 1, 0));
    const int y = std::clamp(rect.y, 0, std::max(client.height - 1, 0));
    const int right = std::max(rect.x + rect.width, x + 1), bottom = std::max(rect.y + rect.height, y + 1);
    return {x, y, std::max(std::min(std::max(client.width, 1), right) - x, 1),
            std::max(std::min(std::max(client.height, 1), bottom) - y, 1)};
}

CardLayout offer_card_regions(ClientSize client, std::size_t slots) {
    const float scale = std::max(float(client.height) / reference_height, least_scale);
    const int width = rounded(card_width * scale), height = rounded(card_height * scale);
    CardLayout layout;
    for (std::size_t i = 0; i < slots; ++i) {
        // Centres the row: three slots at full scale get -474, 0 and 474. In a window of 2560 by
        // 1440 the cards start at x 591, 1065 and 1539.
        const int offset = rounded((float(i) - float(slots - 1) * 0.5F) * card_pitch * scale);
        layout.push_back(
            card_at({client.width / 2 + offset - width / 2, rounded(card_top * scale), width, height}, client));
    }
    return layout;
}

// Starts from the raw rectangles, so a card that was partly outside regains its full size when it
// moves back in.
CardLayout moved_layout(const CardLayout& layout, Offset by, ClientSize client) {
    CardLayout moved;
    for (const OfferCard& card : layout)
        moved.push_back(card_at({card.raw.x + by.x, card.raw.y + by.y, card.raw.width, card.raw.height}, client));
    return moved;
}

// A band of 284 by 52 grows by 23 on each side and 10 above and below, to 330 by 72, if the window
// has room.
Bounds pad_name_band(const Bounds& band, ClientSize client) {
    const int across = std::max(rounded(float(band.width) * 0.08F), 4);
    const int down = std::max(rounded(float(band.height) * 0.2F), 2);
    return clamp_rect({band.x - across, band.y - down, band.width + 2 * across, band.height + 2 * down}, client);
}

Bounds capture_bounds_for_cards(const CardLayout& layout, ClientSize client) {
    if (layout.empty()) return clamp_rect({0, 0, client.width, client.height}, client);
    int left = std::numeric_limits<int>::max(), top = left, right = 0, bottom = 0;
    for (const auto& [raw, card, band] : layout) {
        left = std::min(left, card.x);
        top = std::min(top, card.y);
        right = std::max(right, card.x + card.width);
        bottom = std::max(bottom, card.y + card.height);
    }
    return clamp_rect({left - 48, top - 72, right - left + 96, bottom - top + 144}, client);
}

Json rect_json(const Bounds& rect) {
    return Json::object({{"x", rect.x}, {"y", rect.y}, {"width", rect.width}, {"height", rect.height}});
}

BgrFrame OfferPicture::cut(const Bounds& part) const {
    BgrFrame cut = crop_frame(frame, in_frame(part));
    // A crop of another size would put its pixels in the wrong place for the caller.
    return cut.width == part.width && cut.height == part.height ? cut : BgrFrame();
}

}
