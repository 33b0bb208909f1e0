/*
 * Checks how failures of webview processes are folded, limited in the log and told to a listener,
 * and which windows may report them. Registering a page gives a generation number that each later
 * report or status has to carry. A manual clock moves the five-second folding without waiting.
 */
#include "services/diagnostics/webview_failures.hpp"
#include <gtest/gtest.h>
#include "support/captured.hpp"

namespace tarnivel::diagnostics {
namespace {

TEST(WebviewFailures, FoldRepetitionsAndTellTheFirst) {
    test::CapturedLog log;
    ManualClock clock;
    int told = 0;
    WebviewFailures failures(clock, [&](std::string_view label, const WebviewFailure& failure) {
        // Counts a call when both label and name are right, so a wrong argument shows up as a
        // missing count.
        told += label == "overlay-main" && failure_name(failure) == "render_process_exited";
    });
    // This label is not among the watched pages, so it gets no generation.
    EXPECT_EQ(failures.register_webview_observer("companion-pet"), std::nullopt);
    failures.record_webview_process_failure("main", 1, {.kind = 1});  // nobody watches it
    const auto generation = failures.register_webview_observer("overlay-main").value();
    const auto fail = [&](WebviewFailure failure) {
        failures.record_webview_process_failure("overlay-main", generation, failure);
    };
    fail({.kind = 1, .reason = 0});
    // One millisecond short of five seconds, so the next equal failure is folded into the first.
    clock.advance(4999ms);
    fail({.kind = 1, .reason = 0});
    // A missing reason is not the same as reason 0, so this begins an event of its own.
    fail({.kind = 1});  // without the reason it is another one
    clock.advance(5s);
    fail({.kind = 1, .reason = 0});
    const Json state = failures.snapshot();
    EXPECT_EQ(state["failureCount"], 4);
    EXPECT_EQ(state["suppressedLogEvents"], 1);
    ASSERT_EQ(state["recent"].size(), 3u);
    EXPECT_EQ(state["recent"][0]["repeatCount"], 2);
    EXPECT_EQ(state["lastFailure"]["repeatCount"], 1);
    EXPECT_EQ(log.count("webview native process failure"), 3);
    // The listener hears of new events and not of the folded repetition.
    EXPECT_EQ(told, 3);

    // Forty exit codes make forty events. With the three before them that is 43, so 32 stay and 11
    // are evicted.
    for (int i = 0; i < 40; ++i) fail({.kind = 9, .exit_code = i});
    EXPECT_EQ(failures.snapshot()["recent"].size(), 32u);
    EXPECT_EQ(failures.snapshot()["evictedEvents"], 11);
    EXPECT_EQ(failures.snapshot()["lastFailure"]["kind"], "unknown_process_failure");
    EXPECT_EQ(log.count("webview native process failure"), 12) << "in one minute";
}

TEST(WebviewFailures, KnowWhichPagesAreWatched) {
    ManualClock clock;
    WebviewFailures failures(clock);
    const auto status = [&] { return failures.snapshot()["surfaces"]["main"]["observerStatus"]; };
    // Registering again means a new window under the same label, and the number rises with it.
    EXPECT_EQ(failures.register_webview_observer("main"), 1u);
    EXPECT_EQ(failures.register_webview_observer("main"), 2u);
    // Ignored, because generation 2 has taken over. The next line is ignored for its unknown
    // status, so the page is still pending.
    failures.update_webview_observer("main", 1, "observing");
    failures.update_webview_observer("main", 2, "unknown");
    EXPECT_EQ(status(), "pending");
    failures.record_webview_process_failure("main", 1, {.kind = 2});
    // Generation 3 has not been given out yet, so this report is not counted.
    failures.record_webview_process_failure("main", 3, {.kind = 2});
    EXPECT_EQ(failures.snapshot()["failureCount"], 1) << "late news of an earlier window counts";
    failures.update_webview_observer("main", 2, "disposed");
    // Disposed is final for a generation, and a late "observing" must not bring it back.
    failures.update_webview_observer("main", 2, "observing");
    EXPECT_EQ(status(), "disposed");
}

}
}
