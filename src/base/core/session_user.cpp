#include "base/core/session_user.hpp"
#include <unistd.h>
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

UserId session_user() {
    if (::geteuid() != 0) return ::geteuid();
    return static_cast<UserId>(parse_u64(env_or("PKEXEC_UID", "0")).value_or(0));
}

bool is_player(UserId user) { return user == session_user() || user == 0; }

}
