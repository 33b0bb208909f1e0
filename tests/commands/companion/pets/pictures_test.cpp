#include "commands/companion/pets/pictures.hpp"
#include "support/recording/made_video.hpp"

namespace tarnivel::pets {
namespace {

std::string picture(const char* kind, const char* coder) {
    return test::made_by_ffmpeg(
        {"-f", "lavfi", "-i", "color=red:s=300x170", "-frames:v", "1", "-c:v", coder, "-f", kind, "-"});
}

TEST(Pictures, TellTheirSizeBeforeTheyAreDecoded) {
    const struct {
        const char *kind, *coder;
    } cases[] = {{"image2pipe", "png"}, {"image2pipe", "mjpeg"}, {"gif", "gif"}, {"webp", "libwebp"}};
    for (const auto& [kind, coder] : cases) {
        const std::string made = picture(kind, coder);
        EXPECT_EQ(read_picture(made).value().points, 300u * 170) << coder;
        EXPECT_EQ(read_picture(made).value().scans, 1u) << coder;
        EXPECT_FALSE(read_picture(made.substr(0, 1))) << coder;
    }
}

TEST(Pictures, AFrameCountsThatIsLargerThanTheGifSays) {
    std::string made = picture("gif", "gif");
    made.replace(6, 4, {1, 0, 1, 0});
    EXPECT_EQ(read_picture(made).value().points, 300u * 170);
}

}
}
