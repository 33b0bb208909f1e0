#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

// Marks the copy that an administrator restart has started.
inline constexpr const char* relaunch_switch = "--tarnivel-admin-relaunch-wait";

Result<bool> read_process_elevation();

// What pages are told about the process's rights.
struct PrivilegeStatus {
    std::optional<bool> elevated;          // nothing when it couldn't be read
    std::optional<std::string> error;      // why
    void write(JsonWriter& writer) const;  // as one object, its members in the order that pages know
};
PrivilegeStatus process_privilege_status();

bool relaunch_wait_requested();
void detach_console_for_relaunch();  // only in the copy that such a restart has started

}
