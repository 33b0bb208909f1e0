/*
 * Listens on a Unix socket in a temporary folder and points PULSE_SERVER at it while the object
 * lives; clients wait in the backlog, since accept is never called.
 */
#pragma once
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>
#include <cstring>
#include "support/surroundings.hpp"

namespace tarnivel::test {

// Lets everybody in and never says a word, like a sound server that hangs.
class SilentSoundServer {
public:
    SilentSoundServer() {
        sockaddr_un address{.sun_family = AF_UNIX};
        std::strncpy(address.sun_path, socket_.c_str(), sizeof address.sun_path - 1);
        if (::bind(door_, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
            ::listen(door_, 100) != 0)
            throw std::runtime_error("no silent sound server");
    }
    ~SilentSoundServer() { ::close(door_); }
    SilentSoundServer(const SilentSoundServer&) = delete;

private:
    // The order of these members matters: the path needs the folder and the variable needs the
    // path. Destruction runs backwards, so PULSE_SERVER is put back before the folder goes.
    const TemporaryFolder folder_;
    const std::string socket_ = folder_.path() / "native";
    const Variable address_{"PULSE_SERVER", "unix:" + socket_};
    const int door_ = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
};

}
