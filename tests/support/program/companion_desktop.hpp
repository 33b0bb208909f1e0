/*
 * Gives a test a composited display and a signed-in profile, but leaves the launch to start, so
 * that a test can still change the profile before it.
 */
#pragma once
#include <gtest/gtest.h>
#include "support/display.hpp"
#include "support/parsed.hpp"
#include "support/program/started_program.hpp"

namespace tarnivel::test {

// A desktop on which a signed-in player has the companion.
class CompanionDesktop : public testing::Test {
protected:
    CompanionDesktop() {
        // This is for the test's own process; the program gets its display from StartedProgram.
        setenv("DISPLAY", display.name().c_str(), 1);
        display.start_compositor();
        profile.store_settings(parsed(R"({"authSession": {"token": "t", "user": "Lena"}, "clientLocale": "en-US"})"));
    }
    void start(std::vector<std::pair<std::string, std::string>> environment = {
                   {"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"}}) {
        program.emplace(profile, display, StartedProgram::Options{.environment = std::move(environment)});
        program->wait_for_main_window();
    }

    // Members are destroyed in reverse order, so the program goes before its files and its
    // display.
    Display display{1920, 1080};
    Profile profile;
    std::optional<StartedProgram> program;
};

}
