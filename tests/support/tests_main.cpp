/*
 * Lets GoogleMock read the command line, then exits with run_tests' result.
 */
#include <gmock/gmock.h>
#include "support/second_try.hpp"

int main(int count, char** arguments) {
    testing::InitGoogleMock(&count, arguments);
    return tarnivel::test::run_tests();
}
