#include "services/diagnostics/recording_events.hpp"
#include <gtest/gtest.h>
#include "support/captured.hpp"

namespace tarnivel::diagnostics {
namespace {

Json event(int number) { return Json::object({{"number", number}}); }

TEST(RecordingEvents, NeverWaitAndCountWhatIsLost) {
    RecordingEvents events;
    EXPECT_EQ(events.recording_diagnostic_queue_snapshot().size(), 7u);
    events.enqueue_recording_diagnostic(DiagnosticClass::failure, Json::array({1}));
    for (int i = 1; i <= 129; ++i)
        events.enqueue_recording_diagnostic(i % 2 ? DiagnosticClass::failure : DiagnosticClass::process_exit, event(i));
    const Json state = events.recording_diagnostic_queue_snapshot();
    EXPECT_EQ(state["enqueued"], 128);
    EXPECT_EQ(state["droppedFull"], 1);
    EXPECT_EQ(state["firstFailure"]["number"], 1);
    EXPECT_EQ(state["lastProcessExit"]["number"], 128);
}

TEST(RecordingEvents, LogsTwelveOfEachClassInAMinute) {
    test::CapturedLog log;
    ManualClock clock;
    RecordingEvents events;
    for (int i = 0; i < 13; ++i) {
        events.enqueue_recording_diagnostic(DiagnosticClass::failure, event(i));
        events.enqueue_recording_diagnostic(DiagnosticClass::observation, event(i));
    }
    {
        TaskPool tasks(clock);
        tasks.start("log", [&](const Scope& scope) { events.run_recording_diagnostic_log(scope); });
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        EXPECT_EQ(events.recording_diagnostic_queue_snapshot()["suppressedLogEvents"], 2);
        clock.advance(1min);
        events.enqueue_recording_diagnostic(DiagnosticClass::observation,
                                            Json::object({{"a", std::string(5000, 'x')}}));
        while (events.recording_diagnostic_queue_snapshot()["writtenLogEvents"] != 25) std::this_thread::yield();
    }
    EXPECT_EQ(log.count("WARN recording/window diagnostic"), 12);
    EXPECT_EQ(log.count("INFO recording/window diagnostic"), 13);
    EXPECT_EQ(log.count("diagnostic_record_oversized"), 1);
    events.enqueue_recording_diagnostic(DiagnosticClass::observation, event(0));
    EXPECT_EQ(events.recording_diagnostic_queue_snapshot()["droppedDisconnected"], 1) << "nobody reads any more";
}

}
}
