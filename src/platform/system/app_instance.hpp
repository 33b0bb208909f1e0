#pragma once
#include <memory>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/system/windows.hpp"

// At most one copy of the program runs in a user's session, and at most one with a folder of data, on whatever machine.
namespace tarnivel {

struct InstanceGuard {
    enum class Outcome { acquired, already_running, unavailable };
    Outcome outcome = Outcome::unavailable;
    std::shared_ptr<const void> held;  // free again when this has gone, or the process
    std::string error;                 // why it is unavailable
    std::string machine;               // where the other copy runs that has the data folder
};

// The guard for an application identifier such as "com.tarnivel.desktop.beta". A copy that an administrator restart has
// started waits up to 20 s for the old one.
InstanceGuard acquire_single_instance_guard(std::string_view identifier, const Scope& scope = Scope());

// Holds the folder as well, which another machine or session may share. Only a guard that isn't already running's.
InstanceGuard hold_data_folder(InstanceGuard guard, const std::filesystem::path& folder, const Scope& scope = Scope());

// Brings the running copy's window to the front or, when it shows none, says that the program is running already.
void show_already_running_notice(const Scope& scope = Scope());
void show_running_elsewhere_notice(const std::string& machine, const Scope& scope = Scope());

// Below: the steps of the two above.

std::string instance_guard_name(std::string_view identifier);
InstanceGuard create_instance_mutex(std::string_view name);                        // one attempt
InstanceGuard lock_data_folder(const std::filesystem::path& folder);               // one attempt
InstanceGuard wait_for_instance_mutex(std::string_view name, const Scope& scope);  // the restarted copy's further ones

// The windows of one executable by what they are, as far as the search has met them.
struct InstanceWindowSearch {
    std::string executable;  // normalised
    std::optional<WindowId> launcher, main, companion;
    std::optional<WindowId> found() const;  // the one to bring to the front
};
std::string normalize_exe_path(const std::filesystem::path& path);
// Takes the next window, from the top down; false when no other can matter any more. `executable` tells whose it is.
bool find_running_instance_window(
    const DesktopWindow& window,
    const std::function<std::optional<std::filesystem::path>(std::uint32_t pid)>& executable,
    InstanceWindowSearch& search);

}
