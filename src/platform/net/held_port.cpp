#include "platform/net/held_port.hpp"
#include <fcntl.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>
#include <cerrno>

namespace tarnivel {

Result<HeldPort> HeldPort::take(std::uint16_t port) {
    const auto failure = [] { return fail(std::generic_category().message(errno)); };
    // No child process may inherit it, not even one that is started at this moment: while it lived, the port would be
    // taken for the next start of this program.
    OpenFile socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    const int descriptor = socket.descriptor(), on = 1;
    sockaddr_in address{
        .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    auto* const place = reinterpret_cast<sockaddr*>(&address);
    // Without that option a port stays taken for a minute after the last program that used it.
    if (descriptor < 0 || ::setsockopt(descriptor, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on) != 0 ||
        ::bind(descriptor, place, size) != 0 || ::listen(descriptor, SOMAXCONN) != 0 ||
        ::getsockname(descriptor, place, &size) != 0)
        return failure();
    return HeldPort(std::move(socket), ntohs(address.sin_port));
}

Error HeldPort::leave_to(std::vector<std::string> command) const {
    command.push_back(std::to_string(socket_.descriptor()));
    std::vector<char*> arguments;
    for (std::string& argument : command) arguments.push_back(argument.data());
    arguments.push_back(nullptr);
    if (::fcntl(socket_.descriptor(), F_SETFD, 0) == 0) ::execvp(arguments.front(), arguments.data());
    return Error(std::generic_category().message(errno));
}

}
