#pragma once
#include <unistd.h>
#include <string>
#include "platform/system/child_process.hpp"

// For tests that root runs: nobody else can act as another user.
namespace tarnivel::test {

constexpr uid_t nobody = 65534;

// Takes root's rights from the program for a while; nothing changes for others.
class OrdinaryUser {
public:
    OrdinaryUser() : before_(::geteuid()), changed_(before_ != 0 || ::seteuid(nobody) == 0) {}
    ~OrdinaryUser() { changed_ = ::seteuid(before_) == 0; }
    OrdinaryUser(const OrdinaryUser&) = delete;

private:
    uid_t before_;
    bool changed_;
};

// The same program, started by somebody else.
inline Program as_another_user(Program program) {
    const std::string user = std::to_string(nobody);
    program.arguments.insert(program.arguments.begin(),
                             {"--reuid=" + user, "--regid=" + user, "--clear-groups", program.path.string()});
    program.path = "setpriv";
    return program;
}

}
