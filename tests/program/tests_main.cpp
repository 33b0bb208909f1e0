#include <gmock/gmock.h>
#include "support/own_machine.hpp"

int main(int count, char** arguments) {
    tarnivel::test::enter_own_machine();
    testing::InitGoogleMock(&count, arguments);
    return RUN_ALL_TESTS();
}
