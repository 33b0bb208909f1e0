#include "platform/capture/frame.hpp"
#include <gtest/gtest.h>
#include <limits>

namespace tarnivel {
namespace {

BgrFrame frame_with(int width, int height, std::uint8_t light, int lit_every) {
    BgrFrame frame{width, height, std::vector<std::uint8_t>(std::size_t{3} * std::size_t(width * height))};
    if (lit_every)
        for (std::size_t i = 0; i < frame.pixels.size(); i += std::size_t{3} * std::size_t(lit_every))
            frame.pixels[i + 1] = light;
    return frame;
}

TEST(Frames, AreCutToWhatIsThere) {
    constexpr int most = std::numeric_limits<int>::max();
    BgrFrame frame = frame_with(20, 20, 9, 1);
    frame.pixels.back() = 77;
    EXPECT_EQ(crop_frame(frame, {0, 0, 20, 20}), frame);
    EXPECT_EQ(crop_frame(frame, {-5, -5, 10, 10}), frame_with(5, 5, 9, 1));
    EXPECT_EQ(crop_frame(frame, {25, 0, 5, 5}), BgrFrame());
    const BgrFrame corner = crop_frame(frame, {10, 10, most, most});
    EXPECT_EQ(corner.width, 10);
    EXPECT_EQ(corner.pixels.back(), 77);
}

TEST(Frames, AreBlackWhenHardlyAnythingIsLit) {
    struct Case {
        const char* name;
        BgrFrame frame;
        bool black;
    };
    const Case cases[] = {
        {"empty", {}, true},
        {"nothing lit", frame_with(100, 100, 0, 0), true},
        {"as dark as black gets", frame_with(100, 100, 8, 1), true},
        {"one white pixel", frame_with(100, 100, 255, 10'000), true},
        {"two in a hundred dim", frame_with(60, 60, 10, 50), false},
        {"one in two hundred dim", frame_with(60, 60, 10, 200), true},
        {"one in two hundred bright", frame_with(60, 60, 17, 200), false},
    };
    for (const Case& c : cases) EXPECT_EQ(is_black_frame(c.frame), c.black) << c.name;
}

}
}
