#include "support/program/started_program.hpp"
#include <gtest/gtest.h>

namespace tarnivel::test {
namespace {

TEST(StartedProgram, BecomesReadyAndShowsItsMainPage) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display);
    EXPECT_EQ(program.wait_for("main_ready")["windowVisible"], Json(true));
    EXPECT_EQ(program.evaluate("main", "document.querySelector('nav a').innerText"), Json("首页"));
    EXPECT_TRUE(program.picture("main").starts_with("\x89PNG"));
}

TEST(StartedProgram, KeepsASettingThatWasChangedOnItsPage) {
    Profile profile;
    Display display;
    {
        StartedProgram program(profile, display);
        program.wait_for("main_ready");
        program.evaluate("main", "location.hash = '/settings/coach'");
        program.wait_until("main", "document.querySelector('.switch')?.checked");
        program.evaluate("main", "document.querySelector('.switch').click(); true");
        program.wait_until("main",
                           "tarnivel.invoke('settings_get_visuals').then((v) => window.seen = v),"
                           "window.seen?.coachVoiceEnabled === false");
    }
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    program.evaluate("main", "location.hash = '/settings/coach'");
    program.wait_until("main", "document.querySelector('.switch')?.checked === false");
}

}
}
