#include <gmock/gmock.h>
#include "platform/recorder/recorder_worker.hpp"

// Like the program itself, the tests can be their own recorder worker.
int main(int count, char** arguments) {
    using namespace tarnivel::recorder;
    if (count == 2 && arguments[1] == worker_switch) return run_recorder_worker();
    testing::InitGoogleMock(&count, arguments);
    return RUN_ALL_TESTS();
}
