/*
 * Paints a plain grey game picture with a centred row of framed cards, and lays a name drawn by
 * draw_text into each. All measures are meant for a height of 1440 and scale with the window's
 * height.
 */
#include "support/drawn_text/drawn_offer.hpp"
#include "support/drawn_text/drawn_text.hpp"

namespace tarnivel::test {

namespace {

// Nothing is cut off, so the rectangle must lie inside the picture.
void fill(BgrFrame& onto, int x, int y, int width, int height, std::uint8_t grey) {
    for (int row = y; row < y + height; ++row)
        std::fill_n(onto.pixels.begin() + 3 * (row * onto.width + x), 3 * width, grey);
}

}

BgrFrame draw_offer(int width, int height, const std::vector<std::string>& names) {
    BgrFrame game{width, height, std::vector<std::uint8_t>(std::size_t(width) * std::size_t(height) * 3, 60)};
    const double scale = height / 1440.0;
    const int card_width = int(430 * scale), card_height = int(688 * scale), border = int(20 * scale);
    for (std::size_t i = 0; i < names.size(); ++i) {
        // Three names stand at -474, 0 and 474 from the middle at full scale, two at -237 and 237.
        const double from_middle = (double(i) - double(names.size() - 1) / 2) * 474 * scale;
        const int x = int(width / 2.0 + from_middle - card_width / 2.0), y = int(236 * scale);
        fill(game, x, y, card_width, card_height, 230);
        fill(game, x + border, y + border, card_width - 2 * border, card_height - 2 * border, 25);
        const int name_width = card_width - 4 * border;
        // The background 0x191919 is the card's inner grey 25, so the text's box leaves no edge.
        put_picture(game,
                    draw_text({.text = names[i],
                               .width = name_width,
                               .height = int(52 * scale),
                               .x = int(30 * scale),
                               .y = int(4 * scale),
                               .size = 34 * scale,
                               .background = 0x191919}),
                    x + 2 * border, y + int(296 * scale));
    }
    return game;
}

}
