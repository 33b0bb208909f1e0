#include "platform/tracker/window_info.hpp"
#include <gtest/gtest.h>
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

TEST(WindowInfo, KnowsTheGamesAndTheClientsWindows) {
    struct Case {
        const char* name;
        const char* title;
        const char* process;
        const char* class_name;
        const char* kind;  // empty: none of ours
        const char* known_title = nullptr;
    };
    const Case cases[] = {
        {"the game", "League of Legends (TM) Client", "League of Legends.exe", "", "game"},
        {"the client", "League of Legends", "LeagueClientUx.exe", "", "client"},
        {"in Chinese, by its title alone", "英雄联盟", "Client.exe", "", "title_match"},
        {"a page about it", "league of legends - wiki", "firefox", "", "noise"},
        {"another program", "Notes", "notes", "", ""},
        {"without a title yet", "", "League of Legends.exe", "", "game", "League of Legends (TM) Client"},
        {"with a blank title", " ", "League of Legends.exe", "", ""},
        {"without a title, another program", "", "notes", "", ""},
        {"the game with a hidden process", "League of Legends (TM) Client", "", "RiotWindowClass", "title_match"},
        {"a hidden process", "League of Legends (TM) Client", "", "other", ""},
    };
    for (const Case& c : cases) {
        DesktopWindow window{.id = 0x1A, .pid = 7, .title = c.title, .class_name = c.class_name};
        window.bounds = {1, 2, 300, 200};
        const TrackerOptions options;
        ScanDiagnostics diagnostics;
        const auto look = [&](const char* process, const WindowInfo* before = nullptr) {
            return evaluate_window(window, {options, diagnostics, 0x1A, [=](std::uint32_t) { return process; }},
                                   before);
        };
        EXPECT_FALSE(look(c.process)) << c.name << ", hidden";
        window.visible = true;
        const auto found = look(c.process);
        ASSERT_EQ(found.has_value(), *c.kind != '\0') << c.name;
        if (!found) continue;
        EXPECT_EQ(found->kind, c.kind) << c.name;
        EXPECT_EQ(found->handle, "0x1a") << c.name;
        EXPECT_EQ(found->title, c.known_title ? c.known_title : c.title) << c.name;
        EXPECT_EQ(found->degraded_process_lookup, *c.process == '\0') << c.name;
        EXPECT_TRUE(found->is_foreground) << c.name;

        // What can't be read any more is taken from before.
        const auto again = look("", &*found);
        ASSERT_TRUE(again) << c.name;
        EXPECT_EQ(again->kind, c.kind) << c.name;
        EXPECT_EQ(again->process_name, c.process) << c.name;
    }
}

TEST(WindowInfo, LeavesOutTheGameOfAnotherUser) {
    const test::TemporaryFolder folder;
    const Program game{.path = folder.path() / "League of Legends.exe", .arguments = {"-c", "echo; read line"}};
    std::filesystem::copy_file("/bin/sh", game.path);
    const auto kind_of_window = [](const Program& program) {
        auto running = ChildProcess::start(program).value();
        EXPECT_EQ(running.read_output(Scope().within(test::patience)), "\n");
        const TrackerOptions options;
        ScanDiagnostics diagnostics;
        const DesktopWindow window{.id = 1,
                                   .pid = running.process().pid(),
                                   .title = "League of Legends (TM) Client",
                                   .class_name = "RiotWindowClass",
                                   .bounds = {0, 0, 300, 200},
                                   .visible = true};
        const auto found = evaluate_window(window, WindowScan::now(options, diagnostics));
        return found ? found->kind : "none of ours";
    };
    EXPECT_EQ(kind_of_window(game), "game");
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    EXPECT_EQ(kind_of_window(test::as_another_user(game)), "none of ours");
}

TEST(WindowInfo, SaysWhyAWindowIsNotTaken) {
    const TrackerOptions options{
        .title_patterns = {" NOTES "}, .excluded_process_ids = {8}, .min_width = 100, .min_height = 50};
    ScanDiagnostics diagnostics;
    const auto entry = [&](DesktopWindow window, const char* process) {
        diagnostics.entries.clear();
        window.visible = true;
        const auto found =
            evaluate_window(window, {options, diagnostics, {}, [=](std::uint32_t) { return process; }}, nullptr);
        EXPECT_EQ(found.has_value(), diagnostics.entries.back().starts_with("reason=candidate"));
        return diagnostics.entries.back();
    };
    DesktopWindow window{.id = 1, .pid = 7, .title = "My notes", .class_name = "c", .bounds = {1, -2, 100, 50}};
    EXPECT_EQ(entry(window, "n.exe"), "reason=candidate;title=My notes;proc=n.exe;class=c;bounds=100x50@1,-2");
    EXPECT_EQ(entry(window, ""), "reason=open-process-denied;title=My notes;proc=;class=c;bounds=100x50@1,-2");
    window.title = std::string(60, 'x');
    EXPECT_EQ(entry(window, "n.exe"),
              "reason=title-pattern-miss;title=" + std::string(48, 'x') + ";proc=;class=c;bounds=100x50@1,-2");
    window.pid = 8;
    EXPECT_TRUE(entry(window, "n.exe").starts_with("reason=excluded-process"));
    window.bounds.width = 99;
    EXPECT_TRUE(entry(window, "n.exe").starts_with("reason=bounds-too-small"));
    EXPECT_EQ(diagnostics.windows_seen, 5u);
    EXPECT_EQ(diagnostics.title_matches, 2u);
    EXPECT_EQ(diagnostics.accepted, 1u);
    EXPECT_EQ(diagnostics.open_process_denied, 1u);
}

TEST(WindowInfo, ReadsHandles) {
    const std::pair<const char*, WindowId> cases[] = {
        {"0x1a2B", 0x1A2B}, {" 1f ", 0x1F}, {"0X1", 0}, {"0x", 0}, {"", 0}, {"0x1g", 0}, {"0x10000000000000000", 0}};
    for (const auto& [text, expected] : cases) EXPECT_EQ(parse_handle_text(text), expected) << text;
}

TEST(WindowInfo, SelectsTheWindowThatCounts) {
    const WindowInfo game{
        .handle = "game", .process_name = "League of Legends.exe", .kind = "game", .bounds = {0, 0, 10, 10}};
    const WindowInfo client{.handle = "client", .process_name = "LeagueClientUx.exe", .kind = "client"};
    const WindowInfo noise{.handle = "noise", .process_name = "chrome", .kind = "noise", .is_foreground = true};
    WindowInfo minimized = game, larger = game, hidden = game;
    minimized.handle = "minimized";
    minimized.is_minimized = minimized.is_foreground = true;
    larger.handle = "larger";
    larger.bounds.width = 20;
    hidden.handle = "hidden";
    hidden.process_name = "";
    hidden.kind = "title_match";
    hidden.degraded_process_lookup = true;

    const TargetProfile in_game{{"game"}, {"league of legends"}, true};
    const TargetProfile lenient{{"game"}, {"league of legends"}, false};
    struct Case {
        const char* name;
        std::vector<WindowInfo> candidates;
        TargetProfile profile;
        const char* expected;
    };
    const Case cases[] = {
        {"any", {noise, client, game}, {}, "game"},
        {"larger", {minimized, game, larger}, {}, "larger"},
        {"not the wanted process", {client, noise}, in_game, ""},
        {"any process will do", {noise, client}, lenient, "client"},
        {"a hidden process may be the wanted one", {client, hidden}, in_game, "hidden"},
        {"the kind", {game, client}, {{"client"}, {}, false}, "client"},
        {"nothing", {}, {}, ""},
    };
    for (const Case& c : cases) {
        const auto found = select_target(c.candidates, c.profile);
        EXPECT_EQ(found ? found->handle : "", c.expected) << c.name;
    }
}

}
}
