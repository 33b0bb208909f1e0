#pragma once
#include <vector>
#include "base/core/json.hpp"
#include "platform/capture/region.hpp"

// Where the game shows the cards of an offer. All in pixels of the window's content, unless said otherwise.
namespace tarnivel::mayhem {

struct ClientSize {
    int width = 0, height = 0;
    bool operator==(const ClientSize&) const = default;
};
struct Offset {
    int x = 0, y = 0;
    bool operator==(const Offset&) const = default;
};

struct OfferCard {
    Bounds raw;        // may reach beyond the window
    Bounds card;       // what of it can be seen
    Bounds name_band;  // the line with its name
};
using CardLayout = std::vector<OfferCard>;  // from left to right

CardLayout offer_card_regions(ClientSize client, std::size_t slots);
CardLayout moved_layout(const CardLayout& layout, Offset by, ClientSize client);
Bounds pad_name_band(const Bounds& band, ClientSize client);
Bounds capture_bounds_for_cards(const CardLayout& layout, ClientSize client);  // with some room around them

Bounds clamp_rect(const Bounds& rect, ClientSize client);  // never empty
Json rect_json(const Bounds& rect);

// How the game's window is looked at: its own picture, unless the settings ask for what can be seen of it.
constexpr std::string_view capture_preference(bool own_picture) {
    return own_picture ? "wgc_window" : "bitblt_client_dc";
}

// What was captured of the game's window
struct OfferPicture {
    BgrFrame frame;
    Bounds captured;  // the part that it shows
    Bounds client;    // the window's content, on the screen
    bool prefers_own_picture = true;
    std::string_view backend;
    std::optional<CaptureTarget> window = {};  // as it was measured
    CaptureReport report = {};                 // how it came about

    ClientSize size() const { return {client.width, client.height}; }
    Bounds on_screen(const Bounds& part) const {
        return {part.x + client.x, part.y + client.y, part.width, part.height};
    }
    Bounds in_frame(const Bounds& part) const {
        return {part.x - captured.x, part.y - captured.y, part.width, part.height};
    }
    BgrFrame cut(const Bounds& part) const;  // empty unless all of it was captured
    // Of a pixel of the frame; -1 beyond it. Asked for some hundred thousand pixels at each look.
    float luma(int x, int y) const {
        if (x < 0 || y < 0 || x >= frame.width || y >= frame.height) return -1;
        const std::uint8_t* pixel = &frame.pixels[(std::size_t(y) * std::size_t(frame.width) + std::size_t(x)) * 3];
        return 0.114F * float(pixel[0]) + 0.587F * float(pixel[1]) + 0.299F * float(pixel[2]);
    }
};

}
