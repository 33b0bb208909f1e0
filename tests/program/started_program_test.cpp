#include "support/program/started_program.hpp"
#include <gtest/gtest.h>

namespace tarnivel::test {
namespace {

TEST(StartedProgram, BecomesReadyAndShowsItsMainPage) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display);
    EXPECT_EQ(program.wait_for("main_ready")["windowVisible"], Json(true));
    EXPECT_EQ(program.evaluate("main", "document.querySelector('h2').innerText"), Json("设置"));
    EXPECT_TRUE(program.picture("main").starts_with("\x89PNG"));
}

}
}
