/*
 * Runs the tests on a machine set up for them alone, all of them or, with TN_TEST_FILE, those of
 * one source file.
 */
#include <gmock/gmock.h>
#include <cstdlib>
#include <filesystem>
#include "support/own_machine.hpp"
#include "support/second_try.hpp"

// The tests of one file alone: as such they are started beside each other (cmake/tests.cmake).
static std::string tests_of_file(std::string_view file) {
    std::string names;
    const testing::UnitTest& all = *testing::UnitTest::GetInstance();
    for (int i = 0; i < all.total_test_suite_count(); ++i)
        for (int j = 0; j < all.GetTestSuite(i)->total_test_count(); ++j) {
            const testing::TestInfo& test = *all.GetTestSuite(i)->GetTestInfo(j);
            // The name is compared without folder and extension: "tray_test" selects what
            // tests/program/tray_test.cpp defines.
            if (std::filesystem::path(test.file()).stem() == file)
                names += fmt::format("{}.{}:", test.test_suite_name(), test.name());
        }
    // A misspelt file must fail instead of passing with no tests run.
    if (names.empty()) throw std::invalid_argument(fmt::format("{} has no tests", file));
    return names;
}

int main(int count, char** arguments) {
    tarnivel::test::enter_own_machine();
    testing::InitGoogleMock(&count, arguments);
    // Set after the arguments are parsed, so it replaces a filter given there.
    if (const char* file = std::getenv("TN_TEST_FILE")) GTEST_FLAG_SET(filter, tests_of_file(file));
    return tarnivel::test::run_tests();
}
