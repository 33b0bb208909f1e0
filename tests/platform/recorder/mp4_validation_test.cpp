/*
 * Builds small MP4 files box by box and checks which part of them the validator finds playable, or
 * which error it gives. `outcome` turns each result into one line of text, so that a table of
 * contents and expectations covers the variants. The repair tests then cut off a recorded video
 * and check its new length and index, and that a file beyond repair keeps its bytes.
 */
#include "platform/recorder/mp4_validation.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "platform/recorder/mp4_boxes.hpp"
#include "support/recording/made_video.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recorder {

namespace {

using test::TemporaryFolder;
using namespace std::string_literals;

// The size field counts its own 8 bytes of header too: a payload of 100 bytes gives a box of 108.
std::string box(const std::string& type, const std::string& payload = "") {
    return u32_bytes(payload.size() + 8) + type + payload;
}
std::string numbers(std::initializer_list<std::uint64_t> values) {
    std::string bytes;
    for (const std::uint64_t value : values) bytes += u32_bytes(value);
    return bytes;
}

const std::string type_box = box("ftyp", numbers({0, 0, 0, 0}));
// The version is the top byte of the first number. The duration of 5000 at 1000 units a second is
// the 5 s expected of a file in one piece.
std::string movie_header(std::uint64_t version = 0) {
    return box("mvhd", numbers({version << 24, 0, 0, 1000, 5000, 0, 0, 0}));
}
// The 1 in `tkhd` is the track's number, which `tfhd` in `fragment` refers to. The 100 in `mdhd`
// is its units a second, so a sample of 10 units lasts 0.1 s.
std::string track(const std::string& table = "") {
    return box("trak", box("tkhd", numbers({0, 0, 0, 1, 0, 0})) +
                           box("mdia", box("mdhd", numbers({0, 0, 0, 100, 0})) + box("hdlr", numbers({0, 0}) + "vide") +
                                           box("minf", box("stbl", table))));
}
std::string movie(const std::string& track_boxes = track()) { return box("moov", movie_header() + track_boxes); }

// Ten samples of 10 bytes that last 0.1 s each; the data begins so many bytes after the payload of the next box.
std::string fragment(std::uint64_t shift = 0) {
    // The flags 0x18 say that a default duration and a default size follow, here 10 and 10.
    const std::string header = box("tfhd", numbers({0x18, 1, 10, 10}));
    // The headers of `moof` and `traf`, then `tfhd` with 24 bytes and `trun` with 20, make 60. The
    // offset counts from the start of `moof`, so 60 + 8 points just past the header of the box
    // behind it.
    const std::size_t size = 8 + 8 + header.size() + 20;
    return box("moof", box("traf", header + box("trun", numbers({0x1, 10, size + 8 + shift}))));
}
const std::string media = box("mdat", std::string(100, 'x'));
// Constants in one file are initialized from top to bottom, so this has to stay below `type_box`.
const std::string start = type_box + movie();
// Wraps from the inside out, until nine boxes lie within each other.
const std::string nested = [] {
    std::string inner;
    for (int i = 0; i < 9; ++i) inner = box("stbl", inner);
    return inner;
}();

// Gives the error without its common prefix, or a summary in words. "Too many" counts the bytes
// behind the last playable piece.
std::string outcome(const std::string& content) {
    const TemporaryFolder folder;
    const fs::path file = folder.path() / "a.mp4";
    EXPECT_TRUE(replace_file(file, content));
    const auto found = validate_playback_mp4(file);
    if (!found) return found.error().text().substr(std::string_view("playback_video_validation_failed:").size());
    return fmt::format(
        "{} s, {} frames, {}{}", found->duration_seconds, found->video_sample_count,
        found->fragmented ? "in pieces" : "whole",
        found->needs_truncation ? fmt::format(", {} too many", content.size() - found->valid_length) : "");
}

TEST(Mp4Validation, TellsWhatOfAFilePlays) {
    const std::string table = box("stsz", numbers({0, 0, 7}));
    struct Case {
        const char* name;
        std::string content, expected;
    };
    // A piece with its media takes 60 + 108 bytes. Cut off in the third, 60 + 50 = 110 are too
    // many; with no media behind the second, 60 + 60 + 108 = 228 are, although the third is whole.
    // A box size of 0 means up to the end of the file, and 1 means that a 64-bit size follows,
    // here 8, less than the 16 bytes of such a header. The largest shift wraps round to -1, so the
    // data would begin inside the header of `mdat`.
    const Case cases[] = {
        {"nothing", std::string(23, 'x'), "file_too_small"},
        {"only its type", type_box, "missing_required_boxes"},
        {"no pictures", start + media, "missing_video_samples"},
        {"one piece", type_box + movie(track(table)) + media, "5 s, 7 frames, whole"},
        {"up to the end", start + fragment() + "\0\0\0\0"s + media.substr(4), "1 s, 10 frames, in pieces"},
        {"box smaller than its header", start + "\0\0\0\1free\0\0\0\0\0\0\0\10"s, "invalid_box_size"},
        {"cut off", start + fragment() + media + fragment() + media + fragment() + media.substr(0, 50),
         "2 s, 20 frames, in pieces, 110 too many"},
        {"cut off in the first piece", start + fragment() + box("mdat", "xx"), "incomplete_fragment_mdat"},
        {"no media behind a piece", start + fragment() + media + fragment() + fragment() + media,
         "1 s, 10 frames, in pieces, 228 too many"},
        {"never any media", start + fragment(), "missing_media_data"},
        {"media elsewhere", start + fragment(~std::uint64_t(0)) + media, "incomplete_fragment_mdat"},
        {"unknown header", type_box + box("moov", movie_header(2)) + media, "unsupported_mvhd_version"},
        {"too deep", type_box + movie(box("trak", nested)) + media, "box_depth_exceeded"},
    };
    for (const Case& each : cases) EXPECT_EQ(outcome(each.content), each.expected) << each.name;
}

TEST(Mp4Repair, GivesACutOffFileItsLengthAndAnIndex) {
    const TemporaryFolder folder;
    const fs::path file = folder.path() / "a.mp4";
    test::make_recorded_video(file, 9);
    test::cut_off(file);
    const auto repaired = validate_and_repair_playback_mp4(file);
    ASSERT_TRUE(repaired) << repaired.error().text();
    EXPECT_TRUE(repaired->fragmented && repaired->has_audio_samples && !repaired->needs_truncation);
    EXPECT_NEAR(repaired->duration_seconds, 8, 0.05);

    const std::string content = *read_file(file);
    const std::size_t header = content.find("mvhd");
    // Counted from the name `mvhd`: 4 bytes each for the name, version and flags, two times and
    // the units a second, then the duration.
    EXPECT_NEAR(u32_at(content, header + 20), 8000, 100);  // sound may end a little later
    // The index ends with its own size, so that a player can find it from the end of the file.
    const std::uint32_t index_size = u32_at(content, content.size() - 4);
    ASSERT_LT(index_size, content.size());
    const std::string_view index = std::string_view(content).substr(content.size() - index_size);
    EXPECT_EQ(index.substr(4, 4), "mfra");
    ASSERT_EQ(u32_at(index, 28), 4u);  // entries
    // The entries begin at byte 32 and take 28 bytes each: time and position with 8 bytes, then
    // three numbers of 4. This skips three entries and the time of the fourth, and must land on a
    // piece.
    const std::uint64_t last = u64_at(index, 32 + 3 * 28 + 8);
    EXPECT_EQ(content.substr(last + 4, 4), "moof");

    ASSERT_TRUE(validate_and_repair_playback_mp4(file));
    EXPECT_EQ(*read_file(file), content) << "a repaired file is left alone";
}

TEST(Mp4Repair, LeavesWhatItCannotMend) {
    const TemporaryFolder folder;
    const fs::path file = folder.path() / "a.mp4";
    EXPECT_EQ(validate_and_repair_playback_mp4(file).error().text(), "playback_video_validation_failed:open:not_found");
    // The only piece promises 100 bytes of samples and has 52, so no playable part is left to
    // keep.
    const std::string content = start + fragment() + media.substr(0, 60);
    ASSERT_TRUE(replace_file(file, content));
    EXPECT_FALSE(validate_and_repair_playback_mp4(file));
    EXPECT_EQ(*read_file(file), content);
}

}

}
