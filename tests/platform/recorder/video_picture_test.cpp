#include "platform/recorder/video_picture.hpp"
#include <gtest/gtest.h>

namespace tarnivel::recorder {
namespace {

struct Video {
    Video(int width_, int height_)
        : width(width_), height(height_), luma(area(width, height), 200), colours(area(width, height) / 2, 200) {}
    static std::size_t area(int width, int height) {
        return static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    }

    // Brightness, blue and red of one pixel
    std::array<int, 3> at(int x, int y) const {
        const std::size_t colour = area(width, y / 2) + static_cast<std::size_t>(x / 2 * 2);
        return {luma[area(width, y) + static_cast<std::size_t>(x)], colours[colour], colours[colour + 1]};
    }

    int width, height;
    std::vector<std::uint8_t> luma, colours;
};

TEST(PictureConverter, PutsTheWholeGameInTheMiddle) {
    struct Case {
        int width, height;  // of the game
        int into_width, into_height;
        int left, top;  // where it begins in the video
    };
    const Case cases[] = {
        {64, 64, 64, 64, 0, 0},   {160, 80, 64, 64, 0, 16}, {80, 160, 64, 64, 16, 0},
        {641, 479, 64, 48, 0, 0}, {3, 3, 64, 64, 0, 0},
    };
    PictureConverter converter;
    const std::array<int, 3> black = {16, 128, 128}, red = {82, 90, 240};
    for (const Case& c : cases) {
        std::vector<std::uint8_t> pixels;
        for (std::size_t i = 0; i < Video::area(c.width, c.height); ++i) pixels.insert(pixels.end(), {0, 0, 255, 0});
        Video video(c.into_width, c.into_height);
        converter.convert(
            {c.width, c.height, pixels},
            {{video.luma.data(), video.colours.data()}, {video.width, video.width}, video.width, video.height});
        for (int y = 0; y < video.height; ++y)
            for (int x = 0; x < video.width; ++x) {
                const bool inside = x >= c.left && x < video.width - c.left && y >= c.top && y < video.height - c.top;
                const auto& expected = inside ? red : black;
                for (std::size_t i = 0; i < expected.size(); ++i)
                    ASSERT_NEAR(video.at(x, y)[i], expected[i], 4)
                        << c.width << "x" << c.height << " " << x << " " << y;
            }
    }
}

}
}
