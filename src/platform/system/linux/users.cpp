/*
 * Finds the user behind a process or behind one end of a TCP connection, and tells whether that is
 * a player. A process is looked up in its status file, a socket by a single sock_diag request to
 * the kernel over netlink. Where no user can be found the lookup returns nothing, which
 * is_players() turns into a no.
 */
#include "platform/system/users.hpp"
#include <arpa/inet.h>
#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <sys/socket.h>
#include <unistd.h>
#include "base/core/atomic_file.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/text.hpp"
#include "platform/system/linux/process_files.hpp"

namespace tarnivel {

namespace {

bool is_players(std::optional<UserId> user) { return user && is_player(*user); }

// Who holds one end of a connection; nothing once it has been let go. One question about one socket: the system's list
// of all takes a hundred times as long.
std::optional<UserId> socket_user(const SocketEnd& end, const SocketEnd& other_end) {
    struct {
        nlmsghdr head{.nlmsg_len = sizeof(nlmsghdr) + sizeof(inet_diag_req_v2),
                      .nlmsg_type = SOCK_DIAG_BY_FAMILY,
                      .nlmsg_flags = NLM_F_REQUEST,
                      .nlmsg_seq = 0,
                      .nlmsg_pid = 0};
        inet_diag_req_v2 wanted{};
    } question;
    // Only IPv6 addresses are written with colons.
    const bool v6 = end.address.contains(':');
    question.wanted.sdiag_family = v6 ? AF_INET6 : AF_INET;
    question.wanted.sdiag_protocol = IPPROTO_TCP;
    // Every bit set: the socket may be in any TCP state.
    question.wanted.idiag_states = ~0u;
    inet_diag_sockid& id = question.wanted.id;
    // The source is the end whose holder is asked for, the destination its peer. Both ports go in
    // network byte order.
    id.idiag_sport = htons(end.port);
    id.idiag_dport = htons(other_end.port);
    if (::inet_pton(question.wanted.sdiag_family, end.address.c_str(), id.idiag_src) != 1 ||
        ::inet_pton(question.wanted.sdiag_family, other_end.address.c_str(), id.idiag_dst) != 1)
        return {};
    // The cookie would name one particular socket; without it addresses and ports decide.
    id.idiag_cookie[0] = id.idiag_cookie[1] = INET_DIAG_NOCOOKIE;

    const OpenFile kernel(::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_SOCK_DIAG));
    if (kernel.descriptor() < 0 || ::send(kernel.descriptor(), &question, sizeof question, 0) < 0) return {};
    struct {
        nlmsghdr head;
        inet_diag_msg found;
        char more[512];
    } answer{};
    const ssize_t size = ::recv(kernel.descriptor(), &answer, sizeof answer, 0);
    // The kernel reports a socket it can't find with an error message, which has another type, so
    // the size alone wouldn't do.
    const bool is_found = size >= static_cast<ssize_t>(sizeof(nlmsghdr) + sizeof(inet_diag_msg)) &&
                          answer.head.nlmsg_type == SOCK_DIAG_BY_FAMILY;
    // What is left of a closed socket belongs to nobody, and the system calls that nobody root.
    if (!is_found || answer.found.idiag_inode == 0) return {};
    return answer.found.idiag_uid;
}

std::optional<UserId> listening_user(const SocketEnd& end) {
    // A listening socket has no peer, which is written as the zero address of the same family and
    // port 0.
    return socket_user(end, {end.address.contains(':') ? "::" : "0.0.0.0", 0});
}

}

std::optional<UserId> process_user(std::uint32_t pid) {
    const std::string status = read_file(process_folder(pid) / "status").value_or("");
    // The line break ties the mark to the start of a line. Of "Uid: 1000 1001 1001 1001" the first
    // number, the real user, is taken: 1000.
    constexpr std::string_view mark = "\nUid:";
    const std::size_t place = status.find(mark);
    if (place == status.npos) return {};
    const auto ids = split_white_space(std::string_view(status).substr(place + mark.size()));
    const auto user = ids.empty() ? std::nullopt : parse_u64(ids.front());
    return user ? std::optional(static_cast<UserId>(*user)) : std::nullopt;
}

bool is_players_process(std::uint32_t pid) { return is_players(process_user(pid)); }

bool player_asks(const SocketEnd& end, const SocketEnd& own_end) { return is_players(socket_user(end, own_end)); }

bool player_answers(const SocketEnd& end, const SocketEnd& own_end) {
    // The connection itself is asked about first; only if it has no known holder does whoever
    // listens at that address and port count.
    const auto user = socket_user(end, own_end);
    return is_players(user ? user : listening_user(end));
}

}
