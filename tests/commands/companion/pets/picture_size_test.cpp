/*
 * Checks that the number of points of a picture is found from its encoded bytes, for four formats
 * made by ffmpeg, and that two bytes are too few to tell.
 */
#include "commands/companion/pets/picture_size.hpp"
#include "support/recording/made_video.hpp"

namespace tarnivel::pets {
namespace {

std::string picture(const char* kind, const char* coder) {
    return test::made_by_ffmpeg(
        {"-f", "lavfi", "-i", "color=red:s=300x170", "-frames:v", "1", "-c:v", coder, "-f", kind, "-"});
}

TEST(PictureSize, IsKnownBeforeAPictureIsDecoded) {
    const struct {
        const char *kind, *coder;
    } cases[] = {{"image2pipe", "png"}, {"image2pipe", "mjpeg"}, {"gif", "gif"}, {"webp", "libwebp"}};
    for (const auto& [kind, coder] : cases) {
        const std::string made = picture(kind, coder);
        EXPECT_EQ(picture_points(made), 300u * 170) << coder;
        EXPECT_FALSE(picture_points(made.substr(0, 2))) << coder;
    }
}

TEST(PictureSize, AFrameCountsThatIsLargerThanTheGifSays) {
    std::string made = picture("gif", "gif");
    // Bytes 6 to 9 of a GIF are the screen's width and height, low byte first. They now say 1x1,
    // while the frame is still 300x170.
    made.replace(6, 4, {1, 0, 1, 0});
    EXPECT_EQ(picture_points(made), 300u * 170);
}

}
}
