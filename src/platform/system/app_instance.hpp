#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include "base/core/async.hpp"

// At most one copy of the program runs in a user's session.
namespace tarnivel {

struct InstanceGuard {
    enum class Outcome { acquired, already_running, unavailable };
    Outcome outcome = Outcome::unavailable;
    std::shared_ptr<void> held;  // the guard is free again when this has gone, or the process
    std::string error;           // why it is unavailable
};

// The guard's name for an application identifier.
std::string instance_guard_name(std::string_view identifier);

InstanceGuard create_instance_mutex(std::string_view name);  // one attempt

// As above for this program; a copy that an administrator restart has started waits up to 20 s for the old one.
InstanceGuard acquire_single_instance_guard(const Scope& scope = Scope());

// Brings the running copy's window to the front or, when it shows none, says that the program is running already.
void show_already_running_notice(const Scope& scope = Scope());

}
