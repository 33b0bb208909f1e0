#include "services/diagnostics/checkpoints.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::diagnostics {
namespace {

using Request = CheckpointWriter::Request;

struct Checkpoints : testing::Test {
    test::TemporaryFolder temporary;
    const fs::path folder = temporary.path() / "diagnostic-sessions";
    ManualClock clock;
    Snapshots snapshots;
    std::atomic<GamePhase> phase = GamePhase::none;
    std::atomic<int> value = 1, samples = 0;
    CheckpointWriter writer{
        snapshots,
        [this] { return SamplingMoment{.unix_ms = clock.unix_ms_u64(), .now = clock.now(), .phase = phase.load()}; },
        CheckpointWriter::Place{.folder = folder, .run = {.session_id = "aa", .version = "2.4"}}};
    TaskPool tasks{clock};

    Checkpoints() {
        snapshots.add("mayhemDeliveryTimeline", [this] { return Json::object({{"publishSeq", value.load()}}); });
        snapshots.add("processPerformance", [this] { return Json::object({{"sampleCount", samples.load()}}); });
        snapshots.add_sampler("load", [this](const SamplingMoment&) { ++samples; });
    }
    void pass(Duration time) {
        for (; time > 0s; time -= 5s) {
            clock.advance(5s);
            EXPECT_TRUE(clock.wait_for_sleepers(1));
        }
    }
    std::string_view ask(Request kind = Request::next) { return writer.request(Scope(clock), kind); }
    Json stored() const { return stored_checkpoint(folder, "aa"); }
    Json sequence() const { return stored()["checkpointSequence"]; }
};

TEST_F(Checkpoints, TellTheLastStateOfTheProgram) {
    EXPECT_EQ(ask(), "not_started");
    writer.start(tasks);
    writer.start(tasks);
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    EXPECT_EQ(sequence(), Json(1));

    pass(5min);
    EXPECT_EQ(samples, 61);
    EXPECT_EQ(sequence(), Json(1)) << "nothing has changed, and that the machine was measured is no change";
    value = 2;
    pass(1min);
    EXPECT_EQ(sequence(), Json(2));

    phase = GamePhase::in_progress;
    pass(1min);
    EXPECT_GE(sequence().as_u64(), 2U + 3);
    EXPECT_LE(sequence().as_u64(), 2U + 5);
    EXPECT_EQ(stored()["diagnostics"]["mayhemDeliveryTimeline"], parsed(R"({"publishSeq": 2})"));
}

TEST_F(Checkpoints, ComeOnRequestButNotTooOften) {
    writer.start(tasks);
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    EXPECT_EQ(ask(), "write_rate_limited");
    EXPECT_EQ(ask(), "request_rate_limited");
    pass(15s);

    const Json history = writer.history(Scope(clock));
    EXPECT_EQ(history["currentCheckpointRefresh"], Json("saved"));
    EXPECT_EQ(history["sessions"][0]["checkpointSequence"], Json(2));
    EXPECT_EQ(history["writerStatus"]["status"], Json("ready"));
    EXPECT_EQ(history["writerStatus"]["lastDecision"], Json("saved"));

    pass(15s);
    EXPECT_EQ(ask(Request::last), "saved");
    EXPECT_EQ(stored()["finalCheckpoint"], Json(true));
    pass(0s);
    EXPECT_THAT(ask(Request::last), testing::AnyOf("busy_or_stopped", "pending_or_stopped"));
}

TEST_F(Checkpoints, SayWhyTheyCouldNotBeWritten) {
    temporary.write("diagnostic-sessions", "a file");
    writer.start(tasks);
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    pass(15s);
    const Json status = writer.history(Scope(clock))["writerStatus"];
    EXPECT_EQ(status["status"], Json("write_failed"));
    EXPECT_EQ(status["errorCode"], Json("checkpoint_io_failed"));
    EXPECT_EQ(status["ioErrorKind"], Json("NotADirectory"));
    EXPECT_EQ(status["lastSuccessfulCheckpointAtUnixMs"], Json());
    EXPECT_EQ(status["lastDecision"], Json("retry_backoff"));
    fs::remove(folder);
    pass(1min);
    EXPECT_EQ(sequence(), Json(1));
}

TEST_F(Checkpoints, NeedAFolder) {
    CheckpointWriter homeless(
        snapshots, [] { return SamplingMoment(); }, std::nullopt);
    homeless.start(tasks);
    tasks.stop_all();
    const Json history = homeless.history(Scope(clock));
    EXPECT_EQ(history["readStatus"], Json("unavailable"));
    EXPECT_EQ(history["currentCheckpointRefresh"], Json("busy_or_stopped"));
    EXPECT_EQ(history["writerStatus"], parsed(R"({"status": "unavailable", "errorCode": "app_data_unavailable"})"));
}

}
}
