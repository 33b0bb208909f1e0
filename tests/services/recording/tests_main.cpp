#include <gmock/gmock.h>
#include "support/own_machine.hpp"
#include "support/second_try.hpp"

int main(int count, char** arguments) {
    tarnivel::test::enter_own_machine();
    testing::InitGoogleMock(&count, arguments);
    return tarnivel::test::run_tests();
}
