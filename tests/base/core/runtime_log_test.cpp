/*
 * Checks the way of a log event from its target to a file: routing by target, rotation by size,
 * the filter from the environment, and what happens when a file or the folder can't be had. The
 * rotation tests write to a log file directly; the later ones install the whole log and send
 * events through the free functions. Those take the current sink out first and put it back
 * afterwards, because the sink is shared by the whole process. The last test covers the text form
 * of times.
 */
#include "base/core/runtime_log.hpp"
#include <gmock/gmock.h>
#include "base/core/clock.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;

// A file that can't be read gives "none", so a comparison fails with a readable text instead of an
// exception.
std::string text_of(const fs::path& path) { return read_file(path).value_or("none"); }

TEST(RuntimeLog, EachTargetHasItsFile) {
    // Names are compared by whole parts between "::", so mayhem_capturer doesn't count as
    // mayhem_capture, nor lcu_timeline as lcu. Some entries take what lies below them and others
    // don't: tarnivel_ocr_diagnostic goes to capture, but tarnivel_ocr_diagnostic::x to
    // application.
    const std::pair<const char*, LogSlot> cases[] = {
        {"mayhem_capture::frames", LogSlot::capture},
        {"mayhem_capturer", LogSlot::application},
        {"mayhem_recognizer", LogSlot::capture},
        {"tarnivel_ocr_diagnostic", LogSlot::capture},
        {"tarnivel_ocr_diagnostic::x", LogSlot::application},
        {"tarnivel_app_lib::mayhem_ocr::catalog", LogSlot::capture},
        {"tarnivel_app_lib::lcu::ws", LogSlot::connection},
        {"tarnivel_app_lib::lcu", LogSlot::connection},
        {"tarnivel_app_lib::lcu_timeline", LogSlot::application},
        {"tarnivel_app_lib::input_hook::polling", LogSlot::overlay},
        {"overlay_tracker::x", LogSlot::overlay},
        {"tarnivel_viewport", LogSlot::overlay},
        {"tarnivel_app_lib::client_diagnostics::webview_failures", LogSlot::overlay},
        {"tarnivel_app_lib::client_diagnostics", LogSlot::application},
        {"tarnivel_app_lib", LogSlot::application},
        {"", LogSlot::application},
    };
    for (const auto& [target, slot] : cases) EXPECT_EQ(route_log_target(target), slot) << target;
}

TEST(RuntimeLog, AFullFileMakesRoom) {
    const test::TemporaryFolder folder;
    const auto path = [&](const char* name) { return folder.path() / name; };
    // A limit of 10 bytes and two older files.
    const LogFileRow row{"x.log", 10, 2};
    {
        auto log = RotatingLogFile::open(folder.path(), row).value();
        // Line breaks count. The first line has 22 bytes and is still written whole, into the
        // empty file. "1234" then needs a new file, "5678" fills that to exactly 10 bytes, and
        // "abcdefgh" with its 9 bytes needs the next one.
        for (const char* line : {"longer than the limit", "1234", "5678", "abcdefgh"}) ASSERT_TRUE(log->write(line));
        EXPECT_EQ(text_of(path("x.log")), "abcdefgh\n");
        EXPECT_EQ(text_of(path("x.log.1")), "1234\n5678\n");
        EXPECT_EQ(text_of(path("x.log.2")), "longer than the limit\n");
        // 9 + 2 bytes are more than 10, so the files move up by one and the oldest, with the long
        // line, is dropped.
        ASSERT_TRUE(log->write("0"));
        EXPECT_EQ(text_of(path("x.log.2")), "1234\n5678\n");
        // 2 + 8 bytes fill the file to its limit without passing it, which leaves a full file for
        // the next opening.
        ASSERT_TRUE(log->write("7 bytes"));
    }
    // Full when it is opened.
    ASSERT_TRUE(RotatingLogFile::open(folder.path(), row).value()->write("next run"));
    EXPECT_EQ(text_of(path("x.log")), "next run\n");
    EXPECT_EQ(text_of(path("x.log.1")), "0\n7 bytes\n");
    EXPECT_EQ(text_of(path("x.log.2")), "abcdefgh\n");
    // What can't be moved away is emptied.
    fs::remove(path("x.log.2"));
    // A folder with something in it can't be replaced by renaming a file onto it. The 9 bytes
    // there and the 7 new ones make room necessary, so the move is tried and fails.
    folder.write("x.log.2/in the way", "");
    auto log = RotatingLogFile::open(folder.path(), row).value();
    ASSERT_TRUE(log->write("afresh"));
    EXPECT_EQ(text_of(path("x.log")), "afresh\n");
}

TEST(RuntimeLog, SpeaksAgainAfterItsFileCouldNotBeOpened) {
    const test::TemporaryFolder folder;
    const fs::path logs = folder.path() / "logs", away = folder.path() / "away";
    auto log = RotatingLogFile::open(logs, {"x.log", 10, 3}).value();
    ASSERT_TRUE(log->write("12345678"));
    fs::rename(logs, away);
    // With a plain file under the folder's name, no path below it can be opened. "lost" needs a
    // new file, as 9 + 5 bytes exceed 10, and so its write fails.
    folder.write("logs", "a file in the folder's place");
    EXPECT_FALSE(log->write("lost"));
    EXPECT_FALSE(log->write("lost"));
    fs::remove(logs);
    fs::rename(away, logs);
    // The same log object recovers without being opened again. The old line has moved to x.log.1
    // by then, and the two failed lines appear nowhere.
    EXPECT_TRUE(log->write("x"));
    EXPECT_EQ(text_of(logs / "x.log"), "x\n");
    EXPECT_EQ(text_of(logs / "x.log.1"), "12345678\n");
}

TEST(RuntimeLog, WritesWhatTheFilterTakes) {
    const test::TemporaryFolder folder;
    const test::Variable filter("TARNIVEL_LOG", "info, tarnivel_app_lib::lcu=debug");
    // A folder under the name of the capture file makes that one fail to open. The reason and the
    // "frame" event are then expected in tarnivel.log.
    folder.write("logs/capture.log/in the way", "");
    const auto before = log::set_sink(nullptr);
    install_runtime_log(folder.path());
    log::debug({"tarnivel_app_lib::settings"}, "hidden");
    log::info({"tarnivel_app_lib::settings"}, "settings ready");
    log::debug({"tarnivel_app_lib::lcu::ws"}, "connected", {{"port", 5}});
    log::info({"mayhem_capture"}, "frame");
    log::set_sink(before);

    EXPECT_THAT(text_of(folder.path() / "logs/connection.log"),
                AllOf(HasSubstr("Z tarnivel_app_lib::lcu::ws DEBUG connected port=5"), EndsWith("port=5\n")));
    EXPECT_THAT(text_of(folder.path() / "logs/tarnivel.log"),
                AllOf(HasSubstr("log category unavailable: Is a directory; using tarnivel.log\n"),
                      HasSubstr("settings INFO settings ready\n"), HasSubstr("mayhem_capture INFO frame\n"),
                      testing::Not(HasSubstr("hidden"))));
}

TEST(RuntimeLog, GoesToStandardOutputWithoutAFolder) {
    // A filter that makes no sense still lets info through and holds debug back.
    const test::Variable filter("TARNIVEL_LOG", "nonsense");
    const auto before = log::set_sink(nullptr);
    testing::internal::CaptureStdout();
    install_runtime_log(fail("could not resolve app data dir"));
    log::debug({"tarnivel_app_lib"}, "hidden");
    log::info({"tarnivel_app_lib"}, "seen");
    const std::string output = testing::internal::GetCapturedStdout();
    log::set_sink(before);
    EXPECT_THAT(output, AllOf(EndsWith("tarnivel_app_lib INFO seen\n"), testing::Not(HasSubstr("hidden"))));
}

TEST(Clock, WritesTimeAsText) {
    // -1 is the last millisecond before 1970. Division has to round down here; rounding towards
    // zero would give second 0 and a negative rest.
    EXPECT_EQ(utc_text(1'798'000'862'345), "2026-12-23T04:41:02.345Z");
    EXPECT_EQ(utc_text(-1), "1969-12-31T23:59:59.999Z");
}

}

}
