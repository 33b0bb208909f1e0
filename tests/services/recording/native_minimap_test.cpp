/*
 * Follows native minimap pictures from the message that brings them to the files that keep them. A
 * JSON document is validated against its recording, and the resulting record is appended as
 * picture bytes to one file and as a line with their offset to another. The tests vary a valid
 * document, compare what was written, and then try the size bound and paths that are not plain
 * files.
 */
#include "services/recording/minimap/native_minimap.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

// The bytes ff d8 and ff d9 are the JPEG markers for the start and end of an image. With the text
// between them this is 13 bytes long.
const std::string jpeg = "\xff\xd8 picture \xff\xd9";

struct NativeMinimap : testing::Test {
    // Whether it is taken with these members changed
    bool takes(const char* changes, std::uint64_t last_accepted_ms = 0) const {
        return validate_native_minimap_frame(changed(document, changes), recording, 10'000, last_accepted_ms)
            .has_value();
    }
    bool takes_jpeg(const std::string& data) const {
        return takes(Json::object({{"jpeg", to_base64(data)}}).to_text().c_str());
    }

    test::TemporaryFolder folder;
    const RecordingTarget recording{
        .folder = folder.path(), .session_id = "a", .started_at_ms = 9'000, .game_id = 7001, .segment = 2};
    const Json document = changed(parsed(R"({"schemaVersion": "minimap_recording_v1", "gameId": "7001",
        "capturedAtMs": 10000, "side": 300, "x": 0, "y": 780, "frameWidth": 1920, "frameHeight": 1080,
        "contextGameTime": 61.5, "contextObservedAtMs": 9900, "sourceFrameId": 5, "sourceGeneration": 1,
        "observationSeq": 6})"),
                                  Json::object({{"jpeg", to_base64(jpeg)}}).to_text());
};

TEST_F(NativeMinimap, TakesPicturesOfThisMatchOnly) {
    EXPECT_TRUE(takes("{}"));
    // The box sits in a lower corner: y is 1080 - side, and x is 0 or 1920 - 300 = 1620. Sides of
    // 120 and 594 still fit a height of 1080, but 140 is refused at 1440, so the least side grows
    // with the frame. The capture time may be neither before the recording's start at 9000 nor
    // after the present, and the match id has to be text.
    for (const char* fits : {R"({"gameId": "+7001"})", R"({"capturedAtMs": 9000})", R"({"x": 1620})",
                             R"({"side": 120, "y": 960})", R"({"side": 594, "y": 486})"})
        EXPECT_TRUE(takes(fits)) << fits;
    for (const char* fault :
         {R"({"schemaVersion": "v2"})", R"({"gameId": "7002"})", R"({"gameId": 7001})", R"({"capturedAtMs": 8999})",
          R"({"capturedAtMs": 10001})", R"({"x": 10})", R"({"y": 779})", R"({"side": 119, "y": 961})",
          R"({"side": 595, "y": 485})", R"({"side": 140, "y": 1300, "frameWidth": 2560, "frameHeight": 1440})",
          R"({"frameWidth": 599})", R"({"jpeg": "?"})", R"({"contextGameTime": -1})", R"({"sourceFrameId": null})"})
        EXPECT_FALSE(takes(fault)) << fault;
    // Pictures must be 375 ms apart: 10'000 - 9'625 is just enough, and one millisecond less is
    // not.
    EXPECT_FALSE(takes("{}", 9'626)) << "too soon after the last one";
    EXPECT_TRUE(takes("{}", 9'625));
    EXPECT_FALSE(takes_jpeg(jpeg + "more"));
    // With two bytes for each marker this is exactly 1 MiB, the most that is taken. The next one
    // has a byte more.
    EXPECT_TRUE(takes_jpeg("\xff\xd8" + std::string((1 << 20) - 4, 'a') + "\xff\xd9"));
    EXPECT_FALSE(takes_jpeg("\xff\xd8" + std::string((1 << 20) - 3, 'a') + "\xff\xd9"));
}

TEST_F(NativeMinimap, SaysWhereEachPictureLies) {
    const auto record = validate_native_minimap_frame(document, recording, 10'000, 0);
    ASSERT_TRUE(record);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(append_native_minimap_frame(folder.path(), *record, 10'000).value(), true);
    EXPECT_EQ(read_file(folder.path() / "minimap_native_v1.mjpg").value(), jpeg + jpeg);
    const std::string index = read_file(folder.path() / "minimap_native_v1.jsonl").value();
    // One picture lies before the second, so its offset equals its length and {0} serves for both.
    // The box is written as left, top, right and bottom edges, 780 + 300 = 1080, and the match id
    // as a number.
    const std::string_view second = split(index, '\n')[1];
    EXPECT_EQ(second, fmt::format(R"({{"bytes":{0},"capturedAtMs":10000,"contextGameTime":61.5,)"
                                  R"("contextObservedAtMs":9900,"frameSize":[1920,1080],"gameId":7001,)"
                                  R"("minimapBox":[0,780,300,1080],"observationSeq":6,"offset":{0},"schemaVersion":1,)"
                                  R"("segment":2,"sha256":"{1}","sourceFrameId":5,"sourceGeneration":1}})",
                                  jpeg.size(), sha256_hex(jpeg)));
}

TEST_F(NativeMinimap, StaysWithinItsBoundAndItsFolder) {
    const auto record = *validate_native_minimap_frame(document, recording, 10'000, 0);
    const auto appended = [&](std::uintmax_t budget) {
        const auto written = append_native_minimap_frame(folder.path(), record, budget);
        return !written ? written.error().cause() : *written ? "written" : "full";
    };
    EXPECT_EQ(appended(10'000), "written");
    const fs::path pictures = folder.path() / "minimap_native_v1.mjpg",
                   index = folder.path() / "minimap_native_v1.jsonl";
    // The budget covers both files together. The offset goes from 0 to 13, so two pictures need
    // one byte more than twice this size, and a picture that does not fit must leave both files as
    // they were.
    const std::uintmax_t both = fs::file_size(pictures) + fs::file_size(index);
    // The second line is longer by one digit of its offset.
    EXPECT_EQ(appended(2 * both), "full");
    EXPECT_EQ(fs::file_size(pictures) + fs::file_size(index), both);
    EXPECT_EQ(appended(2 * both + 1), "written");

    fs::remove(index);
    fs::create_directory(index);
    EXPECT_EQ(appended(10'000), "invalid minimap recording file");
    fs::remove(index);
    fs::create_symlink(pictures, index);
    EXPECT_EQ(appended(10'000), "unsafe minimap recording path");
}

}
}
