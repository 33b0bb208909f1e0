#include "platform/system/runtime_privilege.hpp"
#include <unistd.h>
#include "platform/system/process_snapshot.hpp"

namespace tarnivel {

Result<bool> read_process_elevation() { return ::geteuid() == 0; }

bool relaunch_wait_requested() {
    const auto arguments = process_arguments(own_process_id());
    return std::ranges::find(arguments, relaunch_switch) != arguments.end();
}

void detach_console_for_relaunch() {
    // Fails where it has no console to leave.
    if (relaunch_wait_requested()) ::setsid();
}

}
