/*
 * Opens a transparent overlay window at a zoom of 1.5, takes a picture of it once its page has
 * drawn, and checks the PNG's size and pixels. The page reports through the drawn command, whose
 * handler asks for the picture. The picture ends the run as base64 text, or an error as its plain
 * message, which the failed decoding then prints.
 */
#include <png.h>
#include "base/core/codecs.hpp"
#include "services/recording/moments/overlay_screenshot.hpp"
#include "support/pages/page_test.hpp"

namespace tarnivel::recording {
namespace {

struct OverlayPicture : test::PageTest {};

// What the page draws must arrive as it is drawn: neither darkened by its transparency nor moved by the zoom.
TEST_F(OverlayPicture, ShowsTheReminderAloneAndTheGameThroughIt) {
    // The two nested animation frames let a first frame pass before the page reports; with a
    // single one, the picture could be asked for before anything is painted.
    pages["index.html"] = page(R"js(
        document.documentElement.style.background = "transparent";
        document.body.innerHTML = `<div style="position: fixed; left: 20px; top: 10px; width: 100px; height: 40px;
            background: rgb(200 100 50 / 50%)"><div style="width: 50px; height: 40px; background: white"></div></div>`;
        requestAnimationFrame(() => requestAnimationFrame(() => tarnivel.invoke("drawn")));
    )js");
    commands["drawn"] = [&](Invocation invocation) {
        const auto taken = [&](Result<std::string> png) { finish(png ? to_base64(*png) : png.error().text()); };
        EXPECT_TRUE(invocation.window().take_picture(taken, PageArea{20, 10, 100, 40}));
        invocation.resolve({});
    };
    const Json answer = run([&] {
        const WebWindow overlay = open({.label = "overlay-main",
                                        .size = {400, 300},
                                        .position = LogicalPosition{0, 0},
                                        .decorated = false,
                                        .transparent = true,
                                        .overlay = true});
        EXPECT_TRUE(overlay.set_zoom(1.5));
    });
    const auto png = from_base64(answer.as_text().value_or(""));
    ASSERT_TRUE(png) << answer.to_text();
    EXPECT_TRUE(decode_overlay_screenshot(*png));

    png_image image{.version = PNG_IMAGE_VERSION};
    ASSERT_TRUE(png_image_begin_read_from_memory(&image, png->data(), png->size()));
    // The area is given in page units, so 100 by 40 at a zoom of 1.5 becomes 150 by 60 pixels.
    EXPECT_EQ(image.width, 150u);
    EXPECT_EQ(image.height, 60u);
    std::vector<std::array<std::uint8_t, 4>> pixels(std::size_t{image.width} * image.height);
    ASSERT_TRUE(png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr));
    const auto shows = [&](std::size_t x, std::array<int, 4> colour) {
        for (std::size_t i = 0; i < 4; ++i)
            EXPECT_NEAR(pixels[30 * image.width + x][i], colour[i], 2) << x << ", " << i;
    };
    // The white half is 50 units wide and ends at pixel 75, so 73 and 76 keep clear of the blended
    // edge. Colours multiplied by their transparency would read about 100, 50, 25 at 76.
    shows(0, {255, 255, 255, 255});
    shows(73, {255, 255, 255, 255});
    shows(76, {200, 100, 50, 128});
    shows(149, {200, 100, 50, 128});
}

}
}
