#include "commands/program/renderer_reports.hpp"
#include "services/diagnostics/postgame_failures.hpp"
#include "services/diagnostics/startup.hpp"
#include "support/captured.hpp"
#include "support/commands/command_test.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

struct RendererReports : test::CommandTest {
    RendererReports() {
        application.managed().lend(state);
        add_renderer_report_commands(registry);
    }

    Json send(std::string_view payload, const char* window = "main") {
        return parsed(call("runtime_report_renderer_diagnostic", fmt::format(R"({{"payload":{}}})", payload), window));
    }

    std::string report(std::string_view stage, const char* window = "main") {
        return call("runtime_report_renderer_diagnostic",
                    fmt::format(R"({{"payload":{{"kind":"main_startup","stage":"{}"}}}})", stage), window);
    }
};

TEST_F(RendererReports, TellHowFarTheMainPageHasCome) {
    EXPECT_EQ(report("dom_animation_frame", "overlay-main"), R"({"accepted":false,"success":true})");
    EXPECT_EQ(report("finished"), R"({"accepted":false,"success":true})");
    EXPECT_EQ(diagnostics::furthest_startup_stage(), "other");
    EXPECT_EQ(report("dom_content_loaded"), R"({"accepted":true,"success":true})");
    EXPECT_EQ(diagnostics::furthest_startup_stage(), "dom_content_loaded");
    EXPECT_EQ(report("dom_animation_frame"), R"({"accepted":true,"success":true})");
    EXPECT_EQ(diagnostics::furthest_startup_stage(), "dom_animation_frame");
}

TEST_F(RendererReports, BecomeOneLineForEachFault) {
    test::CapturedLog log;
    const char* error = R"({"kind": "window_error", "message": "TypeError: no match", "route": "/matches/4/review"})";
    EXPECT_EQ(send(error), parsed(R"({"success": true, "accepted": true, "suppressedSinceLast": 0})"));
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(send(error), parsed(R"({"success": true, "accepted": false, "reason": "duplicate_suppressed"})"));
    EXPECT_EQ(log.count("tarnivel_renderer ERROR renderer diagnostic"), 1);
    clock.advance(5s);
    EXPECT_EQ(send(error)["suppressedSinceLast"], 2);
    EXPECT_EQ(send("{}", "overlay-main")["accepted"], true) << "also what nobody knows yet";

    send(R"({"kind": "postgame_generation_error", "postgameStage": "summary"})");
    EXPECT_EQ(log.count("WARN renderer diagnostic"), 1);
    EXPECT_EQ(state.area<diagnostics::PostgameFailures>().lock()->snapshot()["lastFailure"]["postgameStage"],
              "summary");
}

TEST_F(RendererReports, CountOnlyWhereTheyBelong) {
    test::CapturedLog log;
    const Json elsewhere = parsed(R"({"success": true, "accepted": false, "reason": "wrong_surface"})");
    const char* viewport = R"({"kind": "main_viewport", "innerWidth": 1440, "canvasWidth": 0, "clipped": "yes"})";
    EXPECT_EQ(send(viewport, "overlay-main"), elsewhere);
    EXPECT_EQ(send(R"({"kind": "postgame_review_cache"})", "overlay-main"), elsewhere);
    EXPECT_EQ(log.lines().size(), 0u);
    EXPECT_EQ(send(viewport), parsed(R"({"success": true, "accepted": true, "reason": "accepted"})"));
    EXPECT_EQ(send(viewport)["reason"], "duplicate_suppressed");
    EXPECT_EQ(log.count("main viewport diagnostic"), 1);
    EXPECT_EQ(log.count(R"(\"innerWidth\":1440)") + log.count(R"("innerWidth":1440)"), 1) << log.lines().back();

    const char* stall = R"({"kind": "renderer_event_loop_stall", "durationMs": 2500})";
    application.create_window({.label = "overlay-main-hidden", .visible = false}).value();
    EXPECT_EQ(send(stall, "overlay-main-hidden")["reason"], "surface_hidden");
    EXPECT_EQ(send(stall)["accepted"], true);
}

}
}
