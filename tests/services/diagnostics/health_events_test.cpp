#include "services/diagnostics/health_events.hpp"
#include <gmock/gmock.h>
#include "platform/system/runtime_env.hpp"
#include "platform/system/source_commit.hpp"
#include "services/backend/service.hpp"
#include "services/diagnostics/health_session.hpp"
#include "services/diagnostics/health_words.hpp"
#include "services/diagnostics/webview_failures.hpp"
#include "services/settings/release_channel.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::diagnostics {
namespace {

struct HealthEventsTest : testing::Test {
    ManualClock clock;
    test::TemporaryFolder folder;
    settings::Settings settings{folder.path() / "settings.json",
                                settings::SettingsDocument(parsed(R"({"authSession": {"token": "secret-token"}})"))};
    test::ScriptedHttp http;
    backend::Service service{http, settings};
    TaskPool tasks{clock};
    HealthEvents events{tasks, service};

    HealthEventsTest() {
        http.answer(fmt::format("POST {}/api/client/events", settings::runtime_api_bases(settings).front()), Json());
    }
    Json sent(std::size_t number) {
        EXPECT_TRUE(test::eventually([&] { return http.seen().size() >= number; }));
        return parsed(http.seen().at(number - 1).body);
    }
    static Json record(int number, std::string_view kind = "window_error", std::string_view message = "TypeError: x") {
        return Json::object({{"kind", kind},
                             {"message", message},
                             {"fingerprint", fmt::format("{:016x}", number)},
                             {"suppressedSinceLast", 3},
                             {"filename", "tauri://x/assets/main.js?v=1"},
                             {"line", 10},
                             {"column", 4},
                             {"route", "/review/7001"}});
    }
};

TEST_F(HealthEventsTest, TellHowTheLastRunEndedOnceThisOneHasSettled) {
    events.report_startup({.previous_exit = "clean", .previous_uptime = "1m_10m"});
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    EXPECT_TRUE(http.seen().empty());
    clock.advance(15s);
    const Json event = sent(1);
    EXPECT_EQ(event["event"], Json("client_health_startup_v1"));
    EXPECT_EQ(event["source"], Json("desktop_client"));
    EXPECT_EQ(event["trigger"], Json("client_health"));
    EXPECT_EQ(event["meta"]["previous_exit"], Json("clean"));
    EXPECT_TRUE(event["meta"]["main_startup_stage"].is_text());
    EXPECT_EQ(event["meta"]["client_build_channel"], Json("beta"));
    EXPECT_EQ(event["meta"]["client_version"], Json(program_version));
    EXPECT_EQ(event["meta"]["client_source_commit"], Json(program_source_commit));
    EXPECT_FALSE(find_header(http.seen().front().headers, "Authorization"));
}

TEST_F(HealthEventsTest, TellTheFirstErrorsOfPagesOnce) {
    events.report_renderer_error("main", record(1));
    const Json meta = sent(1)["meta"];
    EXPECT_EQ(meta, parsed(fmt::format(R"({{"surface": "main", "kind": "window_error",
        "fingerprint": "0000000000000001", "error_type": "TypeError", "asset_location": "main.js:10:4",
        "route": "/review", "media_error_code": null, "repeat_count": 4, "client_build_channel": "beta",
        "client_version": "{}", "client_source_commit": "{}"}})",
                                       program_version, program_source_commit)));
    events.report_renderer_error("main", record(1));
    events.report_renderer_error("main", record(2, "renderer_event_loop_stall"));
    events.report_renderer_error("main", record(2, "window_error", "ResizeObserver loop limit exceeded"));
    for (int i = 1; i < 20; ++i) events.report_renderer_error("overlay-main", record(i));
    sent(8);
    tasks.stop_all();
    EXPECT_EQ(http.seen().size(), 8U);
}

TEST_F(HealthEventsTest, TellTheFirstFailuresOfPagesOnce) {
    events.report_webview_failure("main", {.kind = 1, .reason = 2});
    events.report_webview_failure("main", {.kind = 1, .reason = 3});
    events.report_webview_failure("companion", {.kind = 1, .reason = 3});
    EXPECT_EQ(sent(2)["meta"]["failure_kind"], Json("render_process_exited"));
    for (int code = 0; code < 20; ++code) events.report_webview_failure("main", {.kind = 1, .exit_code = code});
    sent(6);
    tasks.stop_all();
    EXPECT_EQ(http.seen().size(), 6U);
}

TEST_F(HealthEventsTest, AreSwitchedOff) {
    const test::Variable off("TARNIVEL_DISABLE_HEALTH_TELEMETRY", "1");
    events.report_startup({.previous_exit = "clean"});
    events.report_renderer_error("main", record(1));
    events.report_webview_failure("main", {.kind = 1});
    EXPECT_TRUE(tasks.running().empty());
    const test::Variable on("TARNIVEL_DISABLE_HEALTH_TELEMETRY", "true");
    EXPECT_FALSE(is_health_telemetry_disabled());
}

TEST(HealthWords, StandForWhatIsNotTold) {
    struct Case {
        std::string_view told, word;
    };
    for (const auto& [route, bucket] : {Case{"/__beta/review/abc?x=1", "/review"},
                                        {"/__staging/", "/"},
                                        {"", "/"},
                                        {"/index.html#top", "/"},
                                        {"/reminders-new", "/reminders"},
                                        {"/bpx", "/bp"},
                                        {"/pricing/plans", "/membership"},
                                        {"/mayhem", "/aram"},
                                        {"/stats", "/other"}})
        EXPECT_EQ(health_route_bucket(route), bucket) << route;
    for (const auto& [message, type] : {Case{"TypeError: x is undefined", "TypeError"},
                                        {"Loading chunk 7 failed", "ChunkLoadError"},
                                        {"Failed to fetch", "NetworkError"},
                                        {"Something bad", "Unknown"},
                                        {"my error", "Error"}})
        EXPECT_EQ(health_error_type("window_error", message), type) << message;
    EXPECT_EQ(health_error_type("media_playback_error", "TypeError"), "MediaError");
    EXPECT_EQ(health_surface_name("overlay-main"), "overlay-main");
    EXPECT_EQ(health_surface_name("companion-pet"), "other");

    EXPECT_EQ(health_asset_location("assets/app.js?v=3", 0, 4), "app.js");
    EXPECT_EQ(health_asset_location("assets\\app.js", 10, 0), "app.js:10");
    EXPECT_EQ(health_asset_location(std::string(100, 'a'), {}, {}), std::string(80, 'a'));
    EXPECT_EQ(health_asset_location("assets/..", 1, 1), "");
}

}
}
