/*
 * Makes a failure of an errno value: "not_found" for a missing file or process, else the system's
 * message.
 */
#pragma once
#include <cerrno>
#include <system_error>
#include "base/core/result.hpp"

namespace tarnivel {

inline std::unexpected<Error> system_failure(int code = errno) {
    if (code == ENOENT || code == ESRCH) return fail("not_found");
    return fail(std::generic_category().message(code));
}

}
