/*
 * Drives the MP4 sink with raw pictures and checks what it does when its output stalls, breaks or
 * cannot be begun. Pictures go in through `write_video_frame` once `can_accept_video_frame`
 * agrees, and the results are judged from outside, by the state of a pipe or by validating the
 * file while the sink is still open.
 */
#include "platform/recorder/mp4_sink.hpp"
#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/stat.h>
#include <csignal>
#include <random>
#include "base/core/file_streams.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "support/full_disk.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recorder {
namespace {

// Noise, so that the video soon fills whatever takes it
std::vector<std::uint8_t> noise(std::size_t size) {
    // The generator keeps its default seed, so each run encodes the same pictures.
    std::minstd_rand random;
    std::vector<std::uint8_t> pixels(size);
    for (std::uint8_t& value : pixels) value = static_cast<std::uint8_t>(random() >> 8);
    return pixels;
}

// The zero timeout makes this a look at the present state, without waiting for room.
bool takes_more(const OpenFile& pipe) {
    pollfd state{pipe.descriptor(), POLLOUT, 0};
    return ::poll(&state, 1, 0) > 0;
}

TEST(Mp4Sink, TellsOfAFailureThatPicturesWaitBehind) {
    // Without this, writing to a pipe that has lost its reader would end the test program instead
    // of returning an error.
    std::signal(SIGPIPE, SIG_IGN);
    const test::TemporaryFolder folder;
    const std::filesystem::path file = folder.path() / "video.mp4";
    ASSERT_EQ(::mkfifo(file.c_str(), 0600), 0);
    // The reader has to be opened first: a non-blocking open for writing fails on a pipe that
    // nobody reads. It never reads, so the pipe can only fill up.
    std::optional reader(OpenFile(::open(file.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC)));
    const OpenFile observer(::open(file.c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC));
    constexpr int width = 320, height = 240;
    const auto sink = Mp4Sink::create({file, width, height, 15, 20'000'000});
    ASSERT_TRUE(sink) << sink.error().text();

    const auto pixels = noise(4 * width * height);
    std::int64_t time = 0;
    const auto write = [&] { return (*sink)->write_video_frame({width, height, pixels}, time += 666'667); };
    // Both must hold at once: the sink takes no more pictures and the pipe takes no more bytes.
    ASSERT_TRUE(test::eventually([&] {
        while ((*sink)->can_accept_video_frame()) EXPECT_TRUE(write());
        return !takes_more(observer);
    }));
    // With its only reader gone the pipe fails. The sink must then accept again, or a caller that
    // waits for room would never make the call that reports the failure.
    reader.reset();
    EXPECT_TRUE(test::eventually([&] { return (*sink)->can_accept_video_frame(); }));
    EXPECT_FALSE(write());
}

TEST(Mp4Sink, APieceThatIsCompleteIsInTheFile) {
    const test::TemporaryFolder folder;
    const std::filesystem::path file = folder.path() / "video.mp4";
    const auto sink = Mp4Sink::create({file, 320, 240, 15, 500'000});
    ASSERT_TRUE(sink) << sink.error().text();
    const std::vector<std::uint8_t> black(4 * 320 * 240);
    for (int i = 0; i < 80; ++i) {
        ASSERT_TRUE(test::eventually([&] { return (*sink)->can_accept_video_frame(); }));
        ASSERT_TRUE((*sink)->write_video_frame({320, 240, black}, i * 666'667));
    }
    // The sink is still open here. At 15 pictures a second the 80 pictures last about 5.3 s, so
    // 3.9 s leaves room for a last piece that is not yet written.
    EXPECT_TRUE(test::eventually([&] {
        const auto written = validate_playback_mp4(file);
        return written && written->duration_seconds > 3.9;
    }));
    constexpr auto others = std::filesystem::perms::group_all | std::filesystem::perms::others_all;
    EXPECT_EQ(std::filesystem::status(file).permissions() & others, std::filesystem::perms::none);
}

TEST(Mp4Sink, LeavesNoFileThatItCannotBegin) {
    const test::TemporaryFolder folder;
    const std::filesystem::path file = folder.path() / "video.mp4";
    const test::FullDisk full;
    EXPECT_FALSE(Mp4Sink::create({file, 320, 240, 15, 500'000}));
    EXPECT_FALSE(std::filesystem::exists(file));
}

}
}
