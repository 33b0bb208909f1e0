/*
 * Pins down how an event becomes one line of text, which events a sink takes, and how a throttle
 * counts what it holds back. The first two tests put a capturing sink in place for their scope,
 * log through the free functions and read the collected lines. The throttle gets its time from a
 * manual clock, so nothing here waits.
 */
#include "base/core/log.hpp"
#include <gmock/gmock.h>
#include "base/core/log_throttle.hpp"
#include "support/captured.hpp"

namespace tarnivel {

namespace {

using testing::ElementsAre;

constexpr log::Target target{"tarnivel_app_lib::lcu::ws"};

TEST(Log, WritesAnEventOnOneLine) {
    test::CapturedLog captured;
    log::warn(target, "lost\nagain", {{"reason", "closed"}, {"attempt", 3}, {"after_sec", 1.0}});
    log::info(target, "C:\\ \"x\" ü\x1b[0m", {{"text", "two words"}, {"lines", "a\r\nb"}, {"empty", ""}});
    log::error(target, "list", {{"items", Json::array({1, "a"})}, {"none", nullptr}});
    EXPECT_THAT(captured.lines(),
                ElementsAre("tarnivel_app_lib::lcu::ws WARN lost\\nagain reason=closed attempt=3 "
                            "after_sec=1.0",
                            "tarnivel_app_lib::lcu::ws INFO C:\\ \"x\" ü\\u001b[0m text=\"two words\" "
                            "lines=\"a\\r\\nb\" empty=\"\"",
                            "tarnivel_app_lib::lcu::ws ERROR list items=[1,\"a\"] none=null"));
}

TEST(Log, LeavesOutWhatTheSinkDoesNotTake) {
    {
        test::CapturedLog captured(log::Level::info);
        log::debug(target, "noise");
        log::info(target, "news");
        EXPECT_FALSE(log::enabled(log::Level::debug, target));
        EXPECT_TRUE(log::enabled(log::Level::info, target));
        EXPECT_EQ(captured.lines().size(), 1u);
    }
    EXPECT_FALSE(log::enabled(log::Level::info, target));  // the sink of before is back
}

TEST(LogThrottle, CountsWhatItHeldBack) {
    ManualClock clock;
    LogThrottle throttle(60s);
    EXPECT_EQ(throttle.pass(clock.now()), 0u);
    clock.advance(59s);
    EXPECT_EQ(throttle.pass(clock.now()), std::nullopt);
    EXPECT_EQ(throttle.pass(clock.now()), std::nullopt);
    // Now 60 s have gone by since the call that was let through. The two refused calls didn't
    // restart the pause; they are reported as 2 and the count begins again at 0.
    clock.advance(1s);
    EXPECT_EQ(throttle.pass(clock.now()), 2u);
    clock.advance(60s);
    EXPECT_EQ(throttle.pass(clock.now()), 0u);
}

}

}
