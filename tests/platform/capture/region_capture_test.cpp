#include "platform/capture/region_capture.hpp"
#include <gmock/gmock.h>
#include <map>
#include "platform/capture/capture_statistics.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

using enum CaptureStatus;

// Fails on each way as the test says.
struct ScriptedWays : CaptureWays {
    bool has_own_pictures() override { return own; }
    Captured<BgrFrame> capture(std::string_view way, const CaptureTarget&, const ClientRegion& region,
                               CaptureReport&) override {
        if (during) std::exchange(during, nullptr)();
        if (const auto failure = failures.find(way); failure != failures.end())
            return std::unexpected(CaptureFailure{.status = failure->second, .message = "on demand"});
        return BgrFrame{region.width, region.height};
    }

    bool own = true;
    std::map<std::string_view, CaptureStatus> failures;
    std::function<void()> during;  // what happens in the middle of the next attempt
};

struct RegionCaptureTest : testing::Test {
    // The ways that were tried, a minus before those that failed, and what came of it
    std::string outcome(CaptureBackend backend = CaptureBackend::any) {
        CaptureReport report;
        const auto captured = regions.capture(target, {}, backend, report);
        std::string text;
        for (const CaptureAttempt& attempt : report.attempts)
            text += fmt::format("{}{} ", attempt.failure ? "-" : "", attempt.backend);
        message = captured ? "" : captured.error().message;
        return text + (captured ? "ok" : std::string(capture_status_text(captured.error().status)));
    }

    ManualClock clock;
    ScriptedWays ways;
    RegionCapture regions{ways, clock};
    CaptureTarget target{.hwnd = 7, .hwnd_text = "0x7", .client = {0, 0, 100, 100}};
    std::string message;
};

TEST_F(RegionCaptureTest, FallsBackInItsOrder) {
    struct Case {
        std::string_view name;
        CaptureBackend backend;
        std::map<std::string_view, CaptureStatus> failures;
        std::string_view expected;
        bool own = true;
    };
    using enum CaptureBackend;
    const Case cases[] = {
        {"the best way", any, {}, "wgc_window ok"},
        {"black under a panel", any, {{"wgc_window", black_frame}}, "-wgc_window bitblt_client_dc ok"},
        {"nothing to see yet", own_picture, {{"wgc_window", capture_not_ready}}, "-wgc_window capture_not_ready"},
        {"its own failure is told",
         any,
         {{"wgc_window", own_picture_failed}, {"bitblt_client_dc", black_frame}},
         "-wgc_window -bitblt_client_dc wgc_failed"},
        {"no own pictures", any, {{"bitblt_client_dc", black_frame}}, "-bitblt_client_dc bitblt_screen_dc ok", false},
        {"not in front",
         visible_picture,
         {{"bitblt_client_dc", visible_picture_failed}, {"bitblt_screen_dc", capture_not_ready}},
         "-bitblt_client_dc -bitblt_screen_dc capture_not_ready"},
        {"the screen doesn't help a caller who wants the window first",
         visible_picture_first,
         {{"bitblt_client_dc", black_frame}, {"wgc_window", own_picture_failed}},
         "-bitblt_client_dc -wgc_window fullscreen_or_protected_capture"},
        {"not allowed", print_window, {}, "fullscreen_or_protected_capture"},
    };
    for (const Case& c : cases) {
        regions.reset();
        ways.failures = c.failures;
        ways.own = c.own;
        EXPECT_EQ(outcome(c.backend), c.expected) << c.name;
    }
    EXPECT_THAT(message, testing::StartsWith("capture backends returned no usable frame. PrintWindow fallback is"));

    const test::Variable allowed("TARNIVEL_MAYHEM_CAPTURE_ALLOW_PRINTWINDOW", " TRUE ");
    ways.failures = {
        {"bitblt_client_dc", black_frame}, {"wgc_window", own_picture_failed}, {"print_window", print_window_failed}};
    EXPECT_EQ(outcome(visible_picture_first),
              "-bitblt_client_dc -wgc_window -print_window fullscreen_or_protected_capture");
    EXPECT_EQ(message,
              "WGC wgc_failed/on demand; BitBlt black_frame/on demand; PrintWindow print_window_failed/on demand. This "
              "usually indicates exclusive fullscreen, protected capture, or a black frame.");
}

TEST_F(RegionCaptureTest, LeavesAFailingWayAloneForLongerAndLonger) {
    ways.failures = {{"wgc_window", own_picture_failed}};
    const std::string tried = "-wgc_window bitblt_client_dc ok", spared = "bitblt_client_dc ok";
    for (int i = 0; i < 3; ++i) EXPECT_EQ(outcome(), tried);
    for (const Duration wait : {500ms, 1000ms, 2000ms, 2000ms}) {
        clock.advance(wait - 1ms);
        EXPECT_EQ(outcome(), spared);
        clock.advance(1ms);
        EXPECT_EQ(outcome(), tried);
    }
    ways.failures["bitblt_client_dc"] = black_frame;
    clock.advance(100ms);
    EXPECT_EQ(outcome(), "-bitblt_client_dc capture_retry_cooldown");
    EXPECT_EQ(message, "capture hard-failure retry waits 1900ms before probing again");

    target.client.width = 200;
    ways.failures = {{"wgc_window", own_picture_failed}};
    EXPECT_EQ(outcome(), tried) << "another size is another window";
    EXPECT_EQ(outcome(), tried);
    ways.failures = {{"wgc_window", capture_not_ready}};
    EXPECT_EQ(outcome(), "-wgc_window capture_not_ready");
    ways.failures = {{"wgc_window", own_picture_failed}};
    for (int i = 0; i < 3; ++i) EXPECT_EQ(outcome(), tried) << "counted anew after a wait for the window";
    EXPECT_EQ(outcome(), spared);
    regions.reset();
    for (int i = 0; i < 2; ++i) EXPECT_EQ(outcome(), tried);
    ways.during = [&] { regions.reset(); };
    EXPECT_EQ(outcome(), tried);
    EXPECT_EQ(outcome(), tried) << "what began before the reset doesn't count";
}

TEST_F(RegionCaptureTest, LooksAtTheScreenFirstWhereTheWindowStaysBlack) {
    constexpr CaptureBackend client = CaptureBackend::visible_picture;
    ways.failures = {{"bitblt_client_dc", black_frame}};
    for (int i = 0; i < 3; ++i) EXPECT_EQ(outcome(client), "-bitblt_client_dc bitblt_screen_dc ok");
    EXPECT_EQ(outcome(client), "bitblt_screen_dc ok");
    ways.failures["bitblt_screen_dc"] = capture_not_ready;
    EXPECT_EQ(outcome(client), "-bitblt_screen_dc -bitblt_client_dc capture_not_ready");
    ways.failures = {{"bitblt_screen_dc", capture_not_ready}};
    EXPECT_EQ(outcome(client), "-bitblt_screen_dc bitblt_client_dc ok");
    EXPECT_EQ(outcome(client), "bitblt_client_dc ok") << "it isn't black any more";
    ways.failures = {{"bitblt_client_dc", black_frame}};
    for (int i = 0; i < 3; ++i) outcome(client);
    clock.advance(30s);
    EXPECT_EQ(outcome(client), "-bitblt_client_dc bitblt_screen_dc ok");
}

TEST(CaptureBackends, ComeFromTheCallerOrTheEnvironment) {
    EXPECT_EQ(resolve_capture_backend(" GDI "), CaptureBackend::visible_picture);
    EXPECT_EQ(resolve_capture_backend("magic"), CaptureBackend::any);
    const test::Variable old("DOVRANE_MAYHEM_CAPTURE_BACKEND", "print_window");
    EXPECT_EQ(resolve_capture_backend(""), CaptureBackend::print_window);
    const test::Variable configured("TARNIVEL_MAYHEM_CAPTURE_BACKEND", "wgc");
    EXPECT_EQ(resolve_capture_backend("magic"), CaptureBackend::own_picture);
}

TEST(CaptureStatistics, CountsByTheMinute) {
    ManualClock clock(1'750'000'019'999);
    CaptureStatistics statistics(clock);
    const CaptureReport report{.attempts = {{"wgc_window", 2, black_frame}, {"bitblt_client_dc", 3, {}}}};
    statistics.record({});
    EXPECT_EQ(statistics.minutes(), Json::array()) << "nothing was tried";
    statistics.record(report);
    clock.set_unix_ms(1'750'000'020'000);
    statistics.record(report);
    statistics.record({.attempts = {{"wgc_window", 5, {}}, {"wgc_window", std::nan(""), {}}}});
    statistics.record_detector_attempt(DetectorAttemptReason::panel_miss, 140ms);
    const Json minutes = statistics.minutes();
    ASSERT_EQ(minutes.items().size(), 2U);
    EXPECT_EQ(minutes[1]["minuteStartUnixMs"], 1'750'000'020'000);
    EXPECT_EQ(
        minutes[1]["backends"][0].to_text(),
        R"({"backend":"wgc_window","blackFrames":1,"captured":2,"count":3,"failed":1,"maxMs":5.0,"totalMs":7.0})");
    EXPECT_EQ(minutes[1]["detector"].to_text(), R"([{"count":1,"maxMs":140.0,"reason":"panel_miss","totalMs":140.0}])");

    for (int i = 2; i <= 61; ++i) {
        clock.set_unix_ms(1'750'000'019'999 + 60'000 * i);
        statistics.record(report);
    }
    EXPECT_EQ(statistics.minutes().items().size(), 60U);
    clock.set_unix_ms(1'750'000'000'000);
    statistics.record(report);
    EXPECT_EQ(statistics.minutes().items().size(), 1U) << "the wall clock went back";
}

}
}
