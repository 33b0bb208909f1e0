#include <gmock/gmock.h>
#include "services/recording/lookup/open_recordings.hpp"
#include "services/recording/running_recorder.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

TEST_F(RunningRecorder, KeepsAMatchFromItsBeginningToItsEnd) {
    play_on(5);
    ASSERT_THAT(folders(), SizeIs(1));
    const fs::path recording = folders().front();
    EXPECT_THAT(recording.filename().string(), HasSubstr("game_7001_telemetry_"));
    EXPECT_EQ(status(), "telemetry_only");
    EXPECT_EQ(manifest(recording)["lifecycleStatus"], Json("recording"));
    EXPECT_TRUE(is_recording_open(recording));
    runtime.record_coach_note(Json::object({{"text", "ward"}}));

    end_match();
    ASSERT_TRUE(tick());
    ASSERT_TRUE(runtime.shut_down(Scope().within(5s), "exit"));
    const Json ended = manifest(recording);
    EXPECT_EQ(ended["lifecycleStatus"], Json("finished"));
    EXPECT_EQ(ended["stopReason"], Json("phase-exit"));
    EXPECT_EQ(ended["truncated"], Json(false));
    EXPECT_EQ(ended["queueId"], Json(420));
    const auto kept = samples(recording);
    EXPECT_EQ(ended["sampleCount"], Json(kept.size()));
    ASSERT_THAT(kept, SizeIs(testing::Ge(2)));
    EXPECT_EQ(kept[0].at_pointer("/timeV2/segmentReason"), Json("session_start"));
    EXPECT_EQ(kept[1].at_pointer("/timeV2/segmentReason"), Json("continuous_sample"));
    EXPECT_EQ(kept[1]["sampleIndex"], Json(2));
    EXPECT_FALSE(is_recording_open(recording));
}

}
}
