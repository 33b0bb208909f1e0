/*
 * Runs scripts/with-display as a real process and looks at who can use the display it opens, and
 * where the key to it turns up. The tests give it a temporary HOME, so the user's own files stay
 * out of it. Two of them need root, because they switch to another user or give a folder away to
 * one.
 */
#include <gmock/gmock.h>
#include <unistd.h>
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

// What ./run starts the program with where there is no display
TEST(WithDisplay, ShowsThePlayersWindowsToNobodyElse) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    const Scope scope = Scope().within(test::patience);
    const test::TemporaryFolder home;
    // The child prints its display's name only after xwininfo has reached it. The read at the end
    // then keeps it running, and the display with it, while the test looks from outside.
    auto display = ChildProcess::start({.path = test::source_folder() / "scripts" / "with-display",
                                        .arguments = {"sh", "-c", "xwininfo -root >/dev/null && echo $DISPLAY; read _"},
                                        .environment = {{"HOME", home.path()}}})
                       .value();
    const std::string name(trim(display.read_output(scope).value()));
    ASSERT_THAT(name, testing::StartsWith(":"));
    const Program look{
        .path = "xwininfo", .arguments = {"-display", name, "-root"}, .environment = {{"HOME", home.path()}}};
    EXPECT_EQ(run_program(scope, look).value().exit_code, 0) << "his other programs find the key";
    EXPECT_THAT(run_program(scope, test::as_another_user(look)).value().errors, testing::HasSubstr("unable to open"));
}

// Everybody on this machine can read with which arguments a program was started.
TEST(WithDisplay, HandsItsKeyToNoProgramAsAnArgument) {
    const test::TemporaryFolder home, programs;
    for (const char* name : {"mcookie", "sed", "setpriv", "Xvfb", "xauth", "openbox"})
        programs.write_program(
            name, fmt::format(R"(echo "{0} $*" >>"$HOME/started"; PATH=${{PATH#*:}} exec {0} "$@")", name));
    const std::string key =
        run_program(
            Scope().within(test::patience),
            {.path = test::source_folder() / "scripts" / "with-display",
             .arguments = {"sh", "-c", "xauth -f ~/.Xauthority list $DISPLAY | sed 's/.* //'"},
             .environment = {{"HOME", home.path()}, {"PATH", programs.path().string() + ":" + env_or("PATH", "")}}})
            .value()
            .output;
    const std::string started = read_file(home.path() / "started").value();
    // Proves that a whole key was found. Were this an error message instead, the last check would
    // pass without having looked for any key.
    EXPECT_EQ(trim(key).size(), 32u) << started;
    EXPECT_THAT(started, testing::HasSubstr("xauth -"));
    EXPECT_THAT(started, testing::Not(testing::HasSubstr(trim(key))));
}

// Root's programs would do what he has written there, and he would have root's key.
TEST(WithDisplay, StartedByRootLeavesAnothersFoldersAlone) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    const test::TemporaryFolder home;
    // Without the change of owner, the folder would be root's own and the script would have no
    // reason to avoid it.
    ASSERT_EQ(::chown(home.path().c_str(), test::nobody, test::nobody), 0);
    const auto started = run_program(Scope().within(test::patience),
                                     {.path = test::source_folder() / "scripts" / "with-display",
                                      .arguments = {"sh", "-c", "id -u; stat -c %u ~ $XAUTHORITY ${XAUTHORITY%/*}"},
                                      .environment = {{"HOME", home.path()},
                                                      {"TMPDIR", home.path()},
                                                      {"XDG_CONFIG_HOME", home.path()},
                                                      {"XDG_CACHE_HOME", home.path() / "not yet there"}}})
                             .value();
    // The zeros are the user id, then the owners of the home folder, the key file and the key's
    // folder. So the child's ~ can't be the folder it was given, which belongs to somebody else.
    EXPECT_EQ(started.output, "0\n0\n0\n0\n");
    EXPECT_THAT(started.errors, testing::HasSubstr(home.path().string() + " is another user's"));
    // Covers the cache folder as well, which didn't exist and must not be created in there.
    EXPECT_TRUE(std::filesystem::is_empty(home.path()));
}

}
}
