#include "base/core/session_user.hpp"
#include <sys/stat.h>
#include <unistd.h>
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

UserId session_user() {
    if (::geteuid() != 0) return ::geteuid();
    return static_cast<UserId>(parse_u64(env_or("PKEXEC_UID", "0")).value_or(0));
}

bool is_player(UserId user) { return user == session_user() || user == 0; }

std::optional<UserId> owner_of(const std::filesystem::path& path) {
    struct stat found {};
    if (::lstat(path.c_str(), &found) != 0) return {};
    return found.st_uid;
}

}
