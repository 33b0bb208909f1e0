/*
 * Ends a running program with SIGSEGV, looks for the single dump it leaves in its data folder,
 * then starts the program twice more on the same profile. The profile is what links the runs: the
 * first start after the crash must report one new dump, the second none. The two later starts are
 * given the setting for health telemetry, because the count is read from the startup event that
 * reaches the scripted backend.
 */
#include <gmock/gmock.h>
#include <csignal>
#include "base/core/atomic_file.hpp"
#include "platform/system/crash_dumps.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/display.hpp"
#include "support/parsed.hpp"
#include "support/program/started_program.hpp"

// What remains of a run that crashed.
namespace tarnivel::test {
namespace {

TEST(Crash, LeavesADumpThatTheNextStartTellsOnce) {
    ScriptedBackend backend;
    constexpr std::string_view events = "POST /api/client/events";
    backend.answer(events, Json::object());
    const Display display;
    Profile profile;
    {
        StartedProgram program(profile, display);
        program.wait_for("main_ready");
        ASSERT_EQ(::kill(static_cast<pid_t>(program.process().pid()), SIGSEGV), 0);
        program.wait_for_end();
    }
    const auto dumps = list_crash_dumps(profile.data_folder() / "crash-dumps");
    ASSERT_EQ(dumps.size(), 1u);
    EXPECT_THAT(read_file(dumps.front().path).value(),
                testing::AllOf(testing::HasSubstr("Signal SIGSEGV"), testing::HasSubstr("libwebkit2gtk")));

    const StartedProgram::Options telling{.environment = {{"TARNIVEL_DISABLE_HEALTH_TELEMETRY", "0"}}};
    // The backend outlives both starts and keeps their requests, so meta is overwritten on the way
    // through and ends as that of the latest startup event.
    for (int start = 1; start <= 2; ++start) {
        const StartedProgram program(profile, display, telling);
        ASSERT_TRUE(backend.wait_for(events, start));
        Json meta;
        for (const ServerRequest& request : backend.seen())
            if (const Json event = parse_json(request.body).value_or(Json());
                event["event"].as_text() == "client_health_startup_v1")
                meta = event["meta"];
        EXPECT_EQ(meta["new_crash_dumps"], Json(start == 1 ? 1 : 0)) << meta.to_text();
        EXPECT_EQ(meta["crash_dumps_configured"], Json(true));
    }
}

}
}
