#include "platform/system/crash_dumps.hpp"
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <csignal>
#include "base/core/atomic_file.hpp"
#include "base/core/file_times.hpp"
#include "platform/system/runtime_env.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

using testing::HasSubstr;

// Kept apart, so that its address is known to stand among the calls.
[[gnu::noinline]] void read_nowhere() {
    volatile int* nowhere = reinterpret_cast<int*>(0x10);
    *nowhere = 1;
}

TEST(CrashDumps, SayWhereTheProgramWas) {
    const test::TemporaryFolder folder;
    for (int i = 0; i < 7; ++i) {
        const fs::path old = folder.write(fmt::format("{}.DMP", i), "old");
        fs::last_write_time(old, file_time_of(1'700'000'000'000 + static_cast<std::uint64_t>(i) * 1000));
    }
    folder.write("note.txt", "not a dump");

    // The sanitizer's own report shows that whoever looked after crashes before is still asked.
    EXPECT_DEATH(
        {
            static_cast<void>(write_crash_dumps(folder.path()));
            read_nowhere();
        },
        "AddressSanitizer");

    const auto dumps = list_crash_dumps(folder.path());
    ASSERT_EQ(dumps.size(), most_crash_dumps);
    EXPECT_EQ(dumps.back().path.filename(), "3.DMP") << "the newest stay";
    const std::string dump = read_file(dumps.front().path).value();
    EXPECT_EQ(dump.size(), dumps.front().bytes);
    EXPECT_THAT(dump, HasSubstr(program_version));
    EXPECT_THAT(dump, HasSubstr("Signal SIGSEGV at 10\n"));
    EXPECT_THAT(dump, HasSubstr("\nrip "));
    EXPECT_THAT(dump, HasSubstr("platform_system_tests"));
    // Its calls: the handler's own, then the place of the crash
    const std::size_t place = dump.find("\nrip ") + 5;
    const std::string crashed_at = dump.substr(place, dump.find('\n', place) - place);
    EXPECT_THAT(dump.substr(dump.find("\nCalls\n")), HasSubstr("\n" + crashed_at + "\n"));
}

TEST(CrashDumps, NeverReplaceAnotherWhereTheDiskIsFull) {
    const test::TemporaryFolder folder;
    for (std::size_t i = 0; i < most_crash_dumps; ++i) folder.write(fmt::format("{}.dmp", i), "old");
    EXPECT_EXIT(
        {
            std::signal(SIGFPE, SIG_DFL);
            std::signal(SIGXFSZ, SIG_IGN);
            static_cast<void>(write_crash_dumps(folder.path()));
            const rlimit nothing{};
            ::setrlimit(RLIMIT_FSIZE, &nothing);
            std::raise(SIGFPE);
        },
        testing::KilledBySignal(SIGFPE), "");
    const auto dumps = list_crash_dumps(folder.path());
    EXPECT_EQ(std::ranges::count(dumps, 3u, &CrashDump::bytes), most_crash_dumps);
}

TEST(CrashDumps, AreWrittenForSignalsFromOutside) {
    const test::TemporaryFolder folder;
    EXPECT_EXIT(
        {
            std::signal(SIGFPE, SIG_DFL);
            static_cast<void>(write_crash_dumps(folder.path()));
            ::kill(::getpid(), SIGFPE);
            ::pause();
        },
        testing::KilledBySignal(SIGFPE), "");
    ASSERT_EQ(list_crash_dumps(folder.path()).size(), 1u);
}

}
}
