/*
 * Checks the optional tracing of strategic tips: when it runs, which game a request is filed under
 * and what is written about its outcome. switch_on() stores a tester session and the debug capture
 * flags; without them no trace folder appears. Writing is left to tasks, so the tests call
 * finish_tasks() before they look at the disk.
 */
#include "coach/advice/strategic_tip_capture.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "coach/runtime/running_coach.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::coach {
namespace {

struct TipCapture : testing::Test {
    void switch_on() {
        coach.settings
            .store_setting_value(
                "authSession",
                parsed(R"({"authorityVerified": true, "authoritySource": "server_users_me", "tester": true})"))
            .value();
        coach.settings
            .store_setting_value("minimapDebugOverlay",
                                 parsed(R"({"debugModeEnabled": true, "questRawCaptureEnabled": true})"))
            .value();
    }
    // The order matters: APPDATA points into the temporary folder before the coach is built, and
    // the coach is destroyed before the variable and the folder go.
    test::TemporaryFolder folder;
    test::Variable roaming{"APPDATA", folder.path().string()};
    RunningCoach coach;
};

TEST_F(TipCapture, IsOffUnlessADeveloperWantsIt) {
    EXPECT_FALSE(capture_strategic_tip_payload(coach.services, Json::object(), "x"));
    record_strategic_tip_response(coach.services, {}, "displayed");
    coach.finish_tasks();
    EXPECT_FALSE(fs::exists(app_data_dir().value() / "debug" / "strategic_tip_traces"));
}

TEST_F(TipCapture, EachRequestBelongsToAGame) {
    switch_on();
    // The game id inside matchContext beats the outer 7 and is trimmed. Without one, the id is
    // built from role and time, where 754.5 is not a whole number and becomes 0.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"gameId": 7, "context": {"matchContext": {"gameId": " 42 "}}})", "42"},
        {R"({"role": " JUNGLE ", "game_time": 754})", "strategic_jungle_754"},
        {R"({"role": "JUNGLE", "game_time": 754.5})", "strategic_jungle_0"},
        {R"({"gameTime": 3})", "strategic_unknown_role_3"},
    };
    for (const auto& [payload, game_id] : cases)
        EXPECT_EQ(capture_strategic_tip_payload(coach.services, parsed(payload), "x")->game_id, game_id) << payload;
    // The space and the three-byte character turn into one underscore apiece; the hyphen stays.
    EXPECT_TRUE(capture_strategic_tip_payload(coach.services, Json::object(), "lane level-6 大")
                    ->capture_id.ends_with("_lane_level-6__"));
}

TEST_F(TipCapture, KeepsWhatBecameOfARequest) {
    switch_on();
    const StrategicTipReference capture{"7", "5_x", "x"};
    const Json tip = parsed(R"({"text": "Ward."})");
    record_strategic_tip_response(coach.services, capture, "suppressed", {.error = "   ", .response = &tip});
    coach.finish_tasks();
    record_strategic_tip_response(coach.services, capture, "backend_unavailable",
                                  {.http_status = 503, .error = std::string(600, 'x')});
    coach.finish_tasks();
    const std::string text =
        read_file(app_data_dir().value() / "debug" / "strategic_tip_traces" / "7" / "strategic_tip_responses.ndjson")
            .value();
    const auto lines = split(text, '\n');
    // Two records, both ended by a line break, split into three pieces, the last one empty.
    ASSERT_EQ(lines.size(), 3u);
    const Json first = parsed(lines[0]), second = parsed(lines[1]);
    EXPECT_EQ(first["response"], tip);
    EXPECT_FALSE(first.contains("error") || first.contains("httpStatus"));
    EXPECT_EQ(second["error"].as_text()->size(), 512u);
    EXPECT_EQ(second["http_status"], Json(503));
    EXPECT_EQ(second["captureId"], Json("5_x"));
}

}
}
