#include "platform/recorder/video_inspection.hpp"
#include <gtest/gtest.h>
#include "platform/recorder/picture_order.hpp"
#include "support/recording/made_video.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recorder {

namespace {

class VideoInspectionTest : public testing::Test {
protected:
    const test::TemporaryFolder folder;
    const fs::path file = folder.path() / "a.mp4";
};

TEST_F(VideoInspectionTest, SeesTheBandsOfTheTestPicture) {
    test::make_recorded_video(file, 2,
                              "color=red:s=384x216:r=10,drawbox=x=128:w=128:h=216:c=lime:t=fill,"
                              "drawbox=x=256:w=128:h=216:c=blue:t=fill");
    const auto found = inspect_video_frames(file, 12);
    ASSERT_TRUE(found) << found.error().text();
    ASSERT_EQ(found->frames.size(), 12u);
    EXPECT_EQ(found->width, 384u);
    EXPECT_EQ(found->height, 216u);
    EXPECT_NEAR(static_cast<double>(found->frames[5].timestamp), 5e6, 5e5);
    for (const FrameReport& frame : found->frames) {
        EXPECT_TRUE(frame.bands_matched && !frame.corrupted);
        EXPECT_EQ(frame.zero_share, 0u);
    }
}

TEST_F(VideoInspectionTest, NoticesFramesThatNothingWasWrittenTo) {
    const std::vector<std::uint8_t> empty(384 * 216);
    const FrameReport report = measure_frame({{empty.data(), 384}, {empty.data(), 192}, {empty.data(), 192}, 384, 216});
    EXPECT_EQ(report.zero_share, 100u);
    EXPECT_FALSE(report.bands_matched);
}

TEST_F(VideoInspectionTest, KnowsWhatIsNoVideo) {
    EXPECT_TRUE(inspect_video_frames(file, 8).error().text().starts_with("0x"));
    ASSERT_TRUE(replace_file(file, std::string(5000, 'x')));
    EXPECT_FALSE(run_decode_check(file));
    EXPECT_EQ(fix_picture_order(file), false);
}

// A header as that one encoder writes it, which may stand anywhere in the movie box
std::string with_announced_order(const std::string& media) {
    using namespace std::string_literals;
    const std::string parameters =
        "\0\0\0\x37"
        "avcC\x01\x4d\x04\x1f\xff\xe1\0\x20"
        "\x67\x4d\x04\x1f\xd9\x40\x50\x05\xbb\xff\0\x01\0\x01\x42\0"
        "\0\x04\x80\0\0\x03\0\x80\0\0\x1e\x47\x84\x42\x32\xc0"
        "\x01\0\x04\x68\xee\x3c\x80"s;
    return "\0\0\0\x3f"s + "moov" + parameters + media;
}

TEST_F(VideoInspectionTest, PutsTheHeaderBackWhenAnotherOrderHelpsNothing) {
    const std::string content = with_announced_order("");
    ASSERT_TRUE(replace_file(file, content));
    EXPECT_EQ(fix_picture_order(file).error().text(), "video_parameter_set_invalid");
    EXPECT_EQ(*read_file(file), content);
}

}

}
