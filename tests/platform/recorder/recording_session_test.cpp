#include "platform/recorder/recording_session.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "recorded_game.hpp"

namespace tarnivel::recorder {
namespace {

// How often the thread has waited for something
std::uint64_t waits_of(const fs::path& thread) {
    constexpr std::string_view key = "\nvoluntary_ctxt_switches:";
    const std::string status = read_file(thread / "status").value();
    const std::string_view rest = std::string_view(status).substr(status.find(key) + key.size());
    return parse_u64(trim(rest.substr(0, rest.find('\n')))).value();
}

using RecordingSessionTest = RecordedGame;

TEST_F(RecordingSessionTest, RestsBetweenFramesWhileTheGameIsMinimised) {
    auto slow = request();
    slow.fps = 15;
    Queue<HostCommand> commands;
    Guarded<fs::path> thread;
    std::atomic_uint64_t frames = 0;
    TaskPool tasks;
    tasks.start("recording", [&](const Scope&) {
        *thread.lock() = "/proc" / fs::read_symlink("/proc/thread-self");
        EXPECT_TRUE(run_recording_session(slow, commands, [&](const WorkerEvent& event) {
            if (const auto* progress = std::get_if<Progress>(&event)) frames = progress->frame_count;
        }));
    });
    EXPECT_TRUE(test::eventually([&] { return frames > 0; }));
    game->minimise();
    EXPECT_TRUE(test::eventually([&] { return find_window(slow.target_hwnd)->minimized; }));

    // A busy machine only makes it slower.
    const TimePoint since = system_clock().now();
    const std::uint64_t before = waits_of(thread.copy());
    EXPECT_TRUE(test::eventually([&] { return waits_of(thread.copy()) >= before + 60; }));
    EXPECT_GE(system_clock().now() - since, 500ms);

    const std::uint64_t shown = frames;
    game->move({0, 0, 640, 480});
    EXPECT_TRUE(test::eventually([&] { return frames > shown; }));
    commands.offer(Stop{});
    tasks.stop_all();
}

}
}
