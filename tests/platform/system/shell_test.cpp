/*
 * Puts scripts in the place of the desktop's helpers and checks what reaches them when an address
 * or folder is opened or a program is started with other rights. Refused addresses never reach a
 * helper, and with a journal file named in the environment the request is written there instead.
 * The last test checks the text about the process's rights.
 */
#include "platform/system/shell.hpp"
#include <gtest/gtest.h>
#include <unistd.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/runtime_privilege.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

namespace fs = std::filesystem;

// The desktop's helpers are scripts that write down their arguments.
class Shell : public testing::Test {
protected:
    // One test runs as an ordinary user, who must be able to write here as well.
    Shell() { fs::permissions(folder.path(), fs::perms::all); }
    std::string said() const { return read_file(folder.path() / "said").value_or(""); }
    // Each run adds one line with its arguments to "said" and then does what the test gives it to
    // do, such as end with an error.
    void helper(const char* name, const std::string& then) {
        folder.write_program(name, "echo \"$@\" >>'" + (folder.path() / "said").string() + "'\n" + then);
    }
    test::TemporaryFolder folder;
    // This folder comes first, so a script here is found before an installed program of the same
    // name.
    const test::Variable path{"PATH", folder.path().string() + ":/usr/bin:/bin"};
};

TEST_F(Shell, OpensOnlyWhatIsSafeToOpen) {
    helper("xdg-open", "");
    for (const char* url : {"https://example.com/a?b=c&d", "http://127.0.0.1:80/", "mailto:me@example.com"})
        EXPECT_TRUE(open_url(url)) << url;
    for (const char* url : {"file:///etc/passwd", "javascript:alert(1)", "/usr/bin/env", "--help", "", "ftp://host/"})
        EXPECT_EQ(open_url(url).error().cause(), "unsupported_url") << url;
    EXPECT_TRUE(open_folder(folder.path()));
    for (const fs::path& none : {folder.path() / "gone", folder.path() / "xdg-open"})
        EXPECT_EQ(open_folder(none).error().cause(), "not_found");
    // Lists everything the helper was given, so the refused addresses and folders haven't reached
    // it.
    EXPECT_EQ(said(), "https://example.com/a?b=c&d\nhttp://127.0.0.1:80/\nmailto:me@example.com\n" +
                          folder.path().string() + "\n");

    helper("xdg-open", "exit 3");
    EXPECT_FALSE(open_url("https://example.com/"));
}

TEST_F(Shell, WritesDownForAWatcherWhatItWouldOpen) {
    helper("xdg-open", "");
    const std::string file = (folder.path() / "journal").string();
    const test::Variable journal("TARNIVEL_SYSTEM_JOURNAL", file);
    EXPECT_TRUE(open_url("https://example.com/"));
    EXPECT_TRUE(start_elevated(Scope(), {.path = "/opt/app", .arguments = {relaunch_switch}}));
    EXPECT_EQ(read_file(file),
              "{\"kind\":\"open_url\",\"target\":\"https://example.com/\"}\n"
              "{\"arguments\":[\"--tarnivel-admin-relaunch-wait\"],\"kind\":\"start_elevated\","
              "\"program\":\"/opt/app\"}\n");
    EXPECT_EQ(said(), "");
}

TEST_F(Shell, AsksBeforeItStartsWithOtherRights) {
    const test::OrdinaryUser user;
    const fs::path done = folder.path() / "done";
    // The shell takes the argument after its script as $0, so the text with its quotes and dollar
    // sign must arrive whole to be written.
    const Program program{.path = "sh", .arguments = {"-c", "echo \"$0\" >" + done.string(), "it's \"one\" $argument"}};

    // pkexec ends with 126 when the user dismisses its question.
    helper("pkexec", "exit 126");
    EXPECT_EQ(start_elevated(Scope().within(test::patience), program).error().cause(), "refused");
    helper("pkexec", "exec \"$@\"");
    ASSERT_TRUE(start_elevated(Scope().within(test::patience), program));
    // The redirection makes the file before echo fills it, so the line break is the sign that it
    // is complete.
    test::eventually([&] { return read_file(done).value_or("").ends_with('\n'); });
    EXPECT_EQ(read_file(done), "it's \"one\" $argument\n");
}

TEST(Privilege, IsToldInTheOrderThatPagesKnow) {
    const auto text = [](const PrivilegeStatus& status) {
        JsonWriter writer;
        status.write(writer);
        return std::move(writer).text();
    };
    EXPECT_EQ(text({.elevated = true}), R"({"platform":"windows","isWindows":true,"isAdmin":true,"isElevated":true,)"
                                        R"("canRelaunchAsAdmin":false,"error":null})");
    EXPECT_EQ(text({.elevated = false}), R"({"platform":"windows","isWindows":true,"isAdmin":false,"isElevated":false,)"
                                         R"("canRelaunchAsAdmin":true,"error":null})");
    // When the rights can't be told, the answers are null, not false, and no relaunch is offered.
    EXPECT_EQ(text({.error = "open process token failed: x"}),
              R"({"platform":"windows","isWindows":true,"isAdmin":null,"isElevated":null,)"
              R"("canRelaunchAsAdmin":false,"error":"open process token failed: x"})");
    EXPECT_EQ(process_privilege_status().elevated, ::geteuid() == 0);
    EXPECT_FALSE(relaunch_wait_requested());
}

}
}
