/*
 * Decides whether the box of a page element can be photographed as part of the game's picture, and
 * afterwards whether the PNG made of it is worth keeping. The first step turns page pixels into
 * shares of the game's window and needs no picture; the second looks at the pixels alone. Both
 * answer with nothing instead of an error.
 */
#include "services/recording/moments/overlay_screenshot.hpp"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>
#include "base/core/codecs.hpp"
#include "platform/system/png_pictures.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t longest_png_text = 300'000;
constexpr int fewest_bright_pixels = 12;

struct Pixel {
    std::uint8_t red, green, blue, alpha;
    bool is_bright() const { return alpha > 100 && std::min({red, green, blue}) >= 141; }
    bool shines_through() const { return alpha <= 244; }
};

template <class T>
bool within(T value, T least, T most) {
    return value >= least && value <= most;
}

std::vector<Pixel> read_pixels(std::string_view png) {
    const auto kind = kind_of_png(png);
    // Colours and size are tested before decoding, which limits the memory a picture can take. The
    // copy below needs four bytes for a pixel, so anything but RGBA is refused.
    if (!kind || kind->colours != PngKind::Colours::rgba || !within(kind->width, 48u, 3000u) ||
        !within(kind->height, 16u, 1080u))
        return {};
    const auto picture = read_png(png);
    if (!picture) return {};
    std::vector<Pixel> pixels(picture->pixels.size() / sizeof(Pixel));
    std::memcpy(pixels.data(), picture->pixels.data(), picture->pixels.size());
    return pixels;
}

}

std::optional<OverlayScreenshot> capture_overlay_screenshot(const Json& element, const OverlayPlace& overlay,
                                                            const Bounds& game) {
    const auto vw = element["vw"].as_f64(), vh = element["vh"].as_f64(), x = element["x"].as_f64(),
               y = element["y"].as_f64(), width = element["width"].as_f64(), height = element["height"].as_f64();
    // The negated comparisons also refuse NaN, which a plain "less than" would let pass.
    if (!vw || !vh || !x || !y || !width || !height || game.width < 320 || game.height < 200 || !(*vw >= 64) ||
        !(*vh >= 32) || !(*x >= 0) || !(*y >= 0) || !(*x + *width <= *vw) || !(*y + *height <= *vh) ||
        !within(*width, 48.0, 1000.0) || !within(*height, 16.0, 360.0))
        return {};

    const double across = overlay.size.width / *vw, down = overlay.size.height / *vh;
    if (!within(across, 0.5, 4.0) || !(std::abs(across - down) <= 0.05)) return {};
    // With a page 1536 wide in an overlay of 1920, across is 1.25. An element at x 100 and 320
    // wide, with overlay and game both starting at 0 and the game 1920 wide, gets left 125/1920 =
    // 0.065 and width 400/1920 = 0.208.
    const GameRect rect{(*x * across + (overlay.position.x - game.x)) / game.width,
                        (*y * down + (overlay.position.y - game.y)) / game.height, *width * across / game.width,
                        *height * down / game.height};
    const auto& [left, top, share_across, share_down] = rect;
    if (share_across * share_down > 0.26 || left < 0 || top < 0 || left + share_across > 1.001 ||
        top + share_down > 1.001)
        return {};
    return OverlayScreenshot{rect, {*x, *y, *width, *height}};
}

std::optional<std::string> decode_overlay_screenshot(std::string_view png) {
    std::string text = to_base64(png);
    // Base64 makes four characters of three bytes, so this allows a PNG of 225,000 bytes.
    if (text.size() > longest_png_text) return {};
    const std::vector<Pixel> pixels = read_pixels(png);
    if (std::ranges::count_if(pixels, &Pixel::is_bright) < fewest_bright_pixels ||
        std::ranges::none_of(pixels, &Pixel::shines_through))
        return {};
    return text;
}

}
