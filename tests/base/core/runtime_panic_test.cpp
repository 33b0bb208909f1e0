/*
 * Checks what is done with a failure that is about to end the program, or could. PanicLog calls
 * its first function for each failure, but writes a line and calls the second at most once a
 * minute, with the number of those left out in between. The hook test runs in a child process,
 * where it sees both a panic that is caught and an exception that isn't.
 */
#include "base/core/runtime_panic.hpp"
#include <gmock/gmock.h>
#include <stdexcept>
#include "support/captured.hpp"

namespace tarnivel {

namespace {

Failure failure(std::string payload) {
    return {.payload = std::move(payload), .file = "src/x.cpp", .line = 4, .column = 2, .backtrace = "main at x"};
}

TEST(PanicLog, WritesOneAMinuteAndCountsTheOthers) {
    const test::CapturedLog log;
    ManualClock clock;
    int marked = 0, passed_on = 0;
    PanicLog panics(
        clock, [&](const Failure&) { ++marked; }, [&](const Failure&) { ++passed_on; });
    panics.handle_panic(failure("first"));
    clock.advance(10s);
    panics.handle_panic(failure("second"));
    clock.advance(10s);
    panics.handle_panic(failure("third"));
    // 61 s after the first one: written, with the two from 10 s and 20 s counted as suppressed.
    clock.advance(41s);
    panics.handle_panic(failure("fourth"));
    // Set back: quiet until the old time has passed again.
    clock.set_unix_ms(clock.unix_ms() - 30'000);
    // The clock went from 61 s back to 31 s and now shows 111 s, only 50 s after the last line, so
    // "fifth" is held back. At 121 s "sixth" is written and counts it.
    clock.advance(80s);
    panics.handle_panic(failure("fifth"));
    clock.advance(10s);
    panics.handle_panic(failure("sixth"));

    constexpr const char* line =
        "tarnivel_app_lib::runtime_panic ERROR global panic hook captured a panic "
        "location=src/x.cpp:4:2 payload={} suppressed={} backtrace=\"main at x\"";
    EXPECT_THAT(log.lines(), testing::ElementsAre(fmt::format(fmt::runtime(line), "first", 0),
                                                  fmt::format(fmt::runtime(line), "fourth", 2),
                                                  fmt::format(fmt::runtime(line), "sixth", 1)));
    EXPECT_EQ(marked, 6);
    EXPECT_EQ(passed_on, 3);
}

void throws(int value) { throw std::runtime_error("nobody catches " + std::to_string(value)); }

// In a process of its own, because a hook stays for good.
TEST(PanicHook, IsInstalledOnceAndHearsOfWhatEndsTheProgram) {
    const auto fail_twice = [] {
        int marked = 0;
        install_panic_hook([&](const Failure& failure) { fmt::print(stderr, "{} {}\n", ++marked, failure.payload); });
        // The second hook must be ignored. If it ran, the counter would jump by 100 and the
        // expected "2 nobody catches 5" wouldn't appear.
        install_panic_hook([&](const Failure&) { marked += 100; });
        EXPECT_THROW(panic("impossible"), Panic);
        // An exception that leaves a noexcept function calls std::terminate, which ends the child
        // process.
        []() noexcept { throws(5); }();
    };
    EXPECT_DEATH(fail_twice(),
                 "1 impossible\n.*payload=impossible suppressed=0(.|\n)*failure: impossible(.|\n)*"
                 "2 nobody catches 5\n");
}

}

}
