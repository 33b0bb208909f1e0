#include <gmock/gmock.h>
#include <iostream>
#include "platform/recorder/recorder_host.hpp"
#include "platform/recorder/recorder_program.hpp"
#include "platform/recorder/recorder_worker.hpp"
#include "support/second_try.hpp"

using namespace tarnivel;

// A program that records and is killed while it does
int run_recorder_host(std::string_view request) {
    const auto command = recorder::read_command(request);
    const auto started = recorder::start_recorder_worker(Scope(), recorder::recorder_worker_command_line().value(),
                                                         std::get<recorder::StartRequest>(command.value()));
    while (const auto event = started->host->recv_recorder_event_timeout(Scope()))
        std::cout << recorder::write_event(*event).value() << std::endl;
    return 0;
}

// Like the program itself, the tests can be their own recorder worker.
int main(int count, char** arguments) {
    if (count == 2 && arguments[1] == recorder::worker_switch) return recorder::run_recorder_worker();
    if (count == 3 && arguments[1] == std::string_view("--recorder-host")) return run_recorder_host(arguments[2]);
    testing::InitGoogleMock(&count, arguments);
    return test::run_tests();
}
