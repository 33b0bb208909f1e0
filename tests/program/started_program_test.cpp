#include "support/program/started_program.hpp"
#include <gtest/gtest.h>

namespace tarnivel::test {
namespace {

TEST(StartedProgram, ShowsItsPages) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display);
    EXPECT_EQ(program.wait_until("main", "document.getElementById('status')?.textContent"), Json("正在检查更新"));
    EXPECT_TRUE(program.picture("main").starts_with("\x89PNG"));
}

}
}
