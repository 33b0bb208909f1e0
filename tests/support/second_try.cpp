/*
 * Runs the chosen tests and, through a listener, collects the names of those that fail and whether
 * they had asked for a screen. If all of them had, their names go to the file and just these run
 * again in the same process; the second outcome then counts.
 */
#include "support/second_try.hpp"
#include <gtest/gtest.h>
#include <cstdlib>
#include <fstream>
#include <string>
#include "support/display.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

namespace {

// Which tests failed, and whether each of them has asked for a screen, or all of its suite have.
class Failures : public testing::EmptyTestEventListener {
public:
    void OnTestSuiteStart(const testing::TestSuite&) override {
        is_first_ = true;
        Display::was_asked_for = false;
    }
    void OnTestStart(const testing::TestInfo&) override {
        begin_step();
        // The suite's shared setup runs between its start and its first test, so what is set by
        // now was asked for by the suite, and holds for each of its tests.
        if (std::exchange(is_first_, false)) suite_waits_ = Display::was_asked_for;
        Display::was_asked_for = suite_waits_;
    }
    void OnTestEnd(const testing::TestInfo& test) override {
        if (!test.result()->Failed()) return;
        names.push_back(std::string(test.test_suite_name()) + "." + test.name());
        // One failure that needed no screen rules out the second try for all.
        may_try_again &= Display::was_asked_for;
    }

    std::vector<std::string> names;
    bool may_try_again = true;

private:
    bool is_first_ = true, suite_waits_ = false;
};

}

int run_tests() {
    auto* failures = new Failures;  // belongs to the list from here on
    testing::UnitTest::GetInstance()->listeners().Append(failures);
    const int outcome = RUN_ALL_TESTS();
    const char* file = std::getenv("TN_SECOND_TRIES");
    if (!file || failures->names.empty() || !failures->may_try_again) return outcome;

    std::ofstream report(file, std::ios::app);
    for (const std::string& name : failures->names) report << name << '\n';
    // Closed first, so that the names are in the file even if the second run crashes.
    report.close();
    // Two names make a filter like "SuiteA.One:SuiteB.Two".
    GTEST_FLAG_SET(filter, fmt::format("{}", fmt::join(failures->names, ":")));
    // With two shards still set, the second run would pass over some of the failed tests.
    for (const char* part : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX"})
        ::unsetenv(part);  // all of them are this one's
    return RUN_ALL_TESTS();
}

}
