#include "services/diagnostics/health_session.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/file_times.hpp"
#include "services/diagnostics/session_archive.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::diagnostics {
namespace {

struct HealthSessions : testing::Test {
    test::TemporaryFolder temporary;
    const fs::path logs = temporary.path() / "logs";
    ManualClock clock;

    HealthSession::Place place(std::string id) const {
        return {.logs = logs,
                .sessions = logs / "diagnostic-sessions",
                .crash_dumps = temporary.path() / "crash-dumps",
                .session_id = std::move(id)};
    }
    std::unique_ptr<HealthSession> start(std::string id) {
        auto session = std::make_unique<HealthSession>(place(std::move(id)), clock);
        session->begin("2.4.7-beta.20261220.1", true);
        return session;
    }
    std::string told(std::string id = "ff") {
        const StartupReport report = start(std::move(id))->startup_report().value();
        return fmt::format("{} {}", report.previous_exit, report.previous_uptime);
    }
    void write_checkpoint(std::string id, bool is_final = false) {
        const Json failures = parsed(R"({"webviewProcessFailures": {"failureCount": 250}})");
        SessionArchive::open(logs / "diagnostic-sessions", {.session_id = std::move(id)})
            .value()
            .write(failures, {clock.unix_ms_u64(), is_final})
            .value();
    }
    Json state() const { return read_json(logs / "client-health-state.json").value(); }
};

TEST_F(HealthSessions, KnowAFirstRunAndOneThatEndedInOrder) {
    const auto first = start("aa");
    EXPECT_EQ(first->startup_report()->to_json(), parsed(R"({
        "previous_exit": "first_run", "previous_app_version": "", "previous_uptime_bucket": "none",
        "new_crash_dumps": 0, "crash_dumps_configured": true, "prev_webview_failures": 0, "panic_location": "",
        "panic_signature": "", "os_arch": "x86_64"})"));
    EXPECT_EQ(read_file(logs / "client-health-state.json").value(),
              fmt::format(R"({{"active_session":{{"session_id":"aa","app_version":"2.4.7-beta.20261220.1",)"
                          R"("started_at_ms":{},"clean_exit":false}},"seen_dumps":[],"last_panic":null}})",
                          clock.unix_ms()));
    clock.advance(20s);
    first->mark_clean_exit();
    clock.advance(24h);
    EXPECT_EQ(told(), "clean 10s_60s") << "the night between two runs belongs to neither";
}

// The checkpoints of an older run say nothing about one that didn't get that far.
TEST_F(HealthSessions, KnowOneThatDiedAtItsStart) {
    start("aa");
    write_checkpoint("aa", true);
    clock.advance(1h);
    start("bb");
    clock.advance(1h);
    const auto third = start("cc");
    EXPECT_EQ(third->startup_report()->previous_exit, "unclean_startup");
    EXPECT_EQ(third->startup_report()->previous_uptime, "lt_10s");
    EXPECT_EQ(third->startup_report()->webview_failures, 0U);
}

TEST_F(HealthSessions, KnowHowLongAnIdleProgramRan) {
    const auto idle = start("aa");
    write_checkpoint("aa");
    clock.advance(5h);
    idle->show_sign_of_life();
    clock.advance(1h);
    const auto next = start("bb");
    EXPECT_EQ(next->startup_report()->previous_exit, "unclean_runtime");
    EXPECT_EQ(next->startup_report()->previous_uptime, "gt_60m");
    EXPECT_EQ(next->startup_report()->webview_failures, 100U);

    write_checkpoint("bb");
    clock.advance(20s);
    next->show_sign_of_life();
    EXPECT_EQ(told("cc"), "unclean_startup 10s_60s");
    write_checkpoint("cc", true);
    EXPECT_EQ(told("dd"), "clean lt_10s") << "its last checkpoint says that it ended";
}

TEST_F(HealthSessions, KnowAPanicOnce) {
    const auto failed = start("aa");
    clock.advance(2min);
    failed->record_panic({.payload = "x", .file = "/home/alpha/tarnivel/src/base/core/json.cpp", .line = 12});
    clock.advance(48h);
    const auto next = start("bb");
    EXPECT_EQ(next->startup_report()->previous_exit, "program_panic");
    EXPECT_EQ(next->startup_report()->previous_uptime, "1m_10m");
    EXPECT_EQ(next->startup_report()->panic_location, "src/base/core/json.cpp:12");
    EXPECT_EQ(next->startup_report()->panic_signature.size(), 16U);
    EXPECT_EQ(told("cc"), "unclean_startup lt_10s");

    // What fails before the start has looked at the run before is that start's own.
    clock.advance(1h);
    HealthSession early(place("dd"), clock);
    early.record_panic({.payload = "x", .file = "main.cpp", .line = 3});
    early.begin("2.5.0", true);
    EXPECT_EQ(early.startup_report()->previous_exit, "unclean_startup");
    EXPECT_EQ(early.startup_report()->previous_uptime, "lt_10s") << "nor is it a sign of life of that run";
    EXPECT_EQ(told("ee"), "program_panic lt_10s");
}

TEST_F(HealthSessions, CountAPanicOfAnUnknownRunForADay) {
    for (const auto& [age, expected] : {std::pair(23h, "program_panic none"), std::pair(25h, "first_run none")}) {
        fs::remove_all(logs);
        HealthSession(place("aa"), clock).record_panic({.payload = "x", .file = "main.cpp", .line = 3});
        clock.advance(age);
        EXPECT_EQ(told(), expected);
    }
}

TEST_F(HealthSessions, CountNewCrashDumps) {
    const auto dump = [&](int number, std::string_view content) {
        temporary.write(fmt::format("crash-dumps/{}.dmp", number), content);
    };
    const auto count = [&](std::string id) { return start(std::move(id))->startup_report()->new_crash_dumps; };
    for (int i = 0; i < 3; ++i) dump(i, "x");
    EXPECT_EQ(count("aa"), 3U);
    EXPECT_EQ(count("bb"), 0U);
    dump(0, "written again");
    EXPECT_EQ(count("cc"), 1U);
    for (int i = 10; i < 50; ++i) dump(i, "x");
    EXPECT_EQ(count("dd"), 20U);
    EXPECT_EQ(state()["seen_dumps"].size(), 32U);
}

TEST_F(HealthSessions, BeginAnewWhenTheirFileIsDamaged) {
    start("aa")->mark_clean_exit();
    for (const char* damaged : {"{", R"({"active_session": {"session_id": "aa"}})", R"({"seen_dumps": [1]})"}) {
        replace_file(logs / "client-health-state.json", damaged).value();
        EXPECT_EQ(told(), "first_run none") << damaged;
    }
}

TEST(HealthTexts, AreReducedToWhatIsSafe) {
    const std::string long_path = "src/" + std::string(100, 'a') + "/b.cpp";
    struct Case {
        std::string file;
        unsigned line, column;
        std::string_view location;
    };
    const Case cases[] = {{"C:\\work\\app\\src\\lcu\\mod.cpp", 12, 5, "src/lcu/mod.cpp:12:5"},
                          {"/src/tools/tarnivel/src/main.cpp", 1, 0, "src/main.cpp:1"},
                          {"D:/deps/net/src/runtime/core.cpp", 3, 0, "src/runtime/core.cpp:3"},
                          {"main.cpp", 7, 0, "main.cpp:7"},
                          {"/x/src/../../secret.cpp", 7, 0, ""},
                          {"", 7, 0, ""}};
    for (const Case& c : cases) EXPECT_EQ(sanitize_panic_location(c.file, c.line, c.column), c.location) << c.file;
    EXPECT_EQ(sanitize_panic_location(long_path, 1, 0).size(), 96U + 2);

    for (const auto& [version, kept] : {std::pair("2.4.7-beta.20261220.1", "2.4.7-beta.20261220.1"),
                                        std::pair("v2.4", "unknown"), std::pair("2", "unknown"), std::pair(" ", "")})
        EXPECT_EQ(sanitize_app_version(version), kept) << version;
}

}
}
