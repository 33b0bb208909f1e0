#include "platform/system/runtime_privilege.hpp"

namespace tarnivel {

PrivilegeStatus process_privilege_status() {
    const auto elevated = read_process_elevation();
    if (!elevated) return {.elevated = {}, .error = elevated.error().text()};
    return {.elevated = *elevated, .error = {}};
}

void PrivilegeStatus::write(JsonWriter& writer) const {
    // The program's pages and its backend know one platform.
    writer.object()
        .member("platform", "windows")
        .member("isWindows", true)
        .member("isAdmin", elevated)
        .member("isElevated", elevated)
        .member("canRelaunchAsAdmin", elevated == false)
        .member("error", error)
        .end();
}

}
