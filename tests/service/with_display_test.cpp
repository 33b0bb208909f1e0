#include <gmock/gmock.h>
#include <unistd.h>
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

}
}
