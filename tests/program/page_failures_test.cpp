/*
 * Makes the program's main page fail in two ways, by a script error and by the end of its web
 * process. It then reads what the program reported to the scripted backend and wrote to its log.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

// What those who mend the program hear of a page that fails.
namespace tarnivel::test {
namespace {

struct PageFailures : testing::Test {
    // Looks through all requests so far until one names the event; if several do, the last one
    // counts.
    Json told_of(std::string_view event) {
        Json meta;
        EXPECT_TRUE(eventually([&] {
            for (const ServerRequest& request : backend.seen())
                if (request.body.contains(event)) meta = parsed(request.body)["meta"];
            return !meta.is_null();
        })) << event;
        return meta;
    }

    const Display display;
    ScriptedBackend backend;
    Profile profile;
};

TEST_F(PageFailures, AreToldOnce) {
    backend.answer("POST /api/client/events", Json::object());
    StartedProgram program(profile, display, {.environment = {{"TARNIVEL_DISABLE_HEALTH_TELEMETRY", "0"}}});
    program.wait_for("main_ready");
    // The errors are thrown from timers, after the evaluation has returned, so nothing catches
    // them. Three equal ones must lead to a single report.
    program.evaluate("main", "for (let i = 0; i < 3; ++i) setTimeout(() => null.length); true");

    const Json error = told_of("client_health_renderer_error_v1");
    EXPECT_EQ(error["surface"], "main");
    EXPECT_EQ(error["error_type"], "TypeError") << error.to_text();
    EXPECT_EQ(error["repeat_count"], 1);

    program.end_web_processes();
    EXPECT_EQ(told_of("client_health_webview_failure_v1")["failure_kind"], "render_process_exited");
    const std::string log = read_file(profile.data_folder() / "logs/overlay.log").value();
    const std::size_t first = log.find("renderer diagnostic");
    ASSERT_NE(first, std::string::npos);
    // The search goes on one character after the first find, so any second entry would be found.
    EXPECT_EQ(log.find("renderer diagnostic", first + 1), std::string::npos) << log;
}

}
}
