#include <gmock/gmock.h>
#include <csignal>
#include "base/core/atomic_file.hpp"
#include "platform/system/crash_dumps.hpp"
#include "support/display.hpp"
#include "support/program/started_program.hpp"

// What remains of a run that crashed.
namespace tarnivel::test {
namespace {

TEST(Crash, LeavesADump) {
    const Display display;
    Profile profile;
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    ASSERT_EQ(::kill(static_cast<pid_t>(program.process().pid()), SIGSEGV), 0);
    program.wait_for_end();

    const auto dumps = list_crash_dumps(profile.data_folder() / "crash-dumps");
    ASSERT_EQ(dumps.size(), 1u);
    EXPECT_THAT(read_file(dumps.front().path).value(),
                testing::AllOf(testing::HasSubstr("Signal SIGSEGV"), testing::HasSubstr("libwebkit2gtk")));
}

}
}
