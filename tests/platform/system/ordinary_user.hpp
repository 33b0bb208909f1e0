#pragma once
#include <unistd.h>

namespace tarnivel::test {

// Takes root's rights from the program for a while; nothing changes for others.
class OrdinaryUser {
public:
    OrdinaryUser() : before_(::geteuid()), changed_(before_ != 0 || ::seteuid(nobody) == 0) {}
    ~OrdinaryUser() { changed_ = ::seteuid(before_) == 0; }
    OrdinaryUser(const OrdinaryUser&) = delete;

private:
    static constexpr uid_t nobody = 65534;
    uid_t before_;
    bool changed_;
};

}
