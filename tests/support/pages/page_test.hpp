#pragma once
#include <gtest/gtest.h>
#include <map>
#include <set>
#include "platform/web_view/application.hpp"
#include "support/display.hpp"

namespace tarnivel::test {

// An application whose pages are given as texts. A page ends the run by invoking "finish" with what it found out. One
// that makes no new call for long hangs, and must not hold up all tests.
class PageTest : public testing::Test {
protected:
    // The screen stays as large as the program's first test wants it.
    explicit PageTest(int width = 1280, int height = 800);

    // Opens a window of the first page and runs until one calls finish(value).
    Json run(const std::string& script);
    Json run(const std::function<void()>& set_up);
    void finish(Json value);

    WebWindow open(WindowOptions options);
    static std::string page(const std::string& script);
    static Display& display(int width = 1280, int height = 800);
    static bool end_web_processes();  // of this test program, as a crash would; false when there was none

    std::map<std::string, std::string> pages;
    SchemeHandler other_pages;  // asked for what isn't among them
    std::map<std::string, std::function<void(Invocation)>> commands;
    std::function<Result<>(std::string_view, const Caller&)> access;
    std::function<void(const std::string&)> leave;
    std::unique_ptr<Application> application;

private:
    std::set<std::string> calls_;  // one that is made again and again is no new step
    Signal new_call_;
    Json found_;
};

}
