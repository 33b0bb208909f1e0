#include "platform/web_view/linux/failed_starts.hpp"
#include <glib.h>
#include <sys/socket.h>
#include <set>
#include <span>
#include <vector>
#include "platform/web_view/ui_thread.hpp"

namespace tarnivel {

namespace {

// The toolkit asks for a plain function, which has only these to remember anything in. All on its own thread.
std::function<void()> give_up_on_them;
std::set<int> failed;  // their sockets, until the engine closes them

// Each process introduces itself on a socket that names the sender; nothing else that this thread waits for does.
bool has_ended_silently(int socket) {
    int names_sender = 0;
    socklen_t size = sizeof names_sender;
    char first = 0;
    return getsockopt(socket, SOL_SOCKET, SO_PASSCRED, &names_sender, &size) == 0 && names_sender != 0 &&
           recv(socket, &first, 1, MSG_PEEK | MSG_DONTWAIT) == 0;
}

int wait_for_events(GPollFD* watched, guint count, int timeout) {
    std::erase_if(failed, [](int socket) { return !has_ended_silently(socket); });
    std::vector<std::pair<GPollFD*, int>> left_out;
    for (GPollFD& each : std::span(watched, count))
        if (failed.contains(each.fd)) left_out.emplace_back(&each, std::exchange(each.fd, -1));
    const int ready = g_poll(watched, count, timeout);
    for (const auto& [each, socket] : left_out) each->fd = socket;
    for (GPollFD& each : std::span(watched, count)) {
        if (!(each.revents & G_IO_HUP) || !has_ended_silently(each.fd)) continue;
        each.revents = 0;
        failed.insert(each.fd);
        const auto tell = [](void*) -> gboolean {
            guarded(give_up_on_them);
            return G_SOURCE_REMOVE;
        };
        g_idle_add_full(G_PRIORITY_DEFAULT, tell, nullptr, nullptr);
    }
    return ready;
}

}

void survive_failed_starts(std::function<void()> give_up) {
    give_up_on_them = std::move(give_up);
    g_main_context_set_poll_func(nullptr, wait_for_events);
}

}
