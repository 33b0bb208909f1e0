#include "commands/program/window_commands.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

struct WindowCommands : test::CommandTest {
    WindowCommands() { add_window_commands(registry, control, scale); }

    const test::Variable nothing_opens{"TARNIVEL_SYSTEM_JOURNAL", (folder.path() / "journal").string()};
    ProgramExit exit{application, tasks};
    MainWindowControl control{application, settings, tasks, exit};
    MainWindowScale scale{application, settings, tasks, [] {}};
};

TEST_F(WindowCommands, OpenOnlyLinksOfTheWebAndOfMail) {
    struct Case {
        const char* url;
        const char* answer;
    };
    const Case cases[] = {
        {"https://example.org/a", R"({"success":true})"},
        {"mailto:", R"({"success":true})"},
        {"HTTPS://example.org", "open-external: refusing to open non-http/https/mailto URL: HTTPS://example.org"},
        {"file:///etc/hosts", "open-external: refusing to open non-http/https/mailto URL: file:///etc/hosts"},
        {"https://", "open-external failed: unsupported_url"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(call("runtime_open_external", fmt::format(R"({{"url":"{}"}})", c.url)), c.answer) << c.url;
}

}
}
