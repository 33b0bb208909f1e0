#include "platform/recorder/linux/worker_process.hpp"
#include <sys/resource.h>
#include <unistd.h>
#include <csignal>
#include "base/core/file_streams.hpp"

namespace tarnivel::recorder {

void become_worker_process() {
    constexpr int niceness = 10;
    std::signal(SIGPIPE, SIG_IGN);
    // Niceness counts only among the processes of one session; between sessions it is the group's that does.
    ::setsid();
    if (auto group = FileWriter::create("/proc/self/autogroup", FileWriter::Existing::replace))
        static_cast<void>(group->write(std::to_string(niceness)));
    ::setpriority(PRIO_PROCESS, 0, niceness);
}

void read_input_lines(const std::function<bool(std::string_view)>& take) {
    std::string text;
    char part[4096];
    while (true) {
        const ssize_t count = ::read(STDIN_FILENO, part, sizeof part);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return;
        text.append(part, static_cast<std::size_t>(count));
        std::size_t begin = 0;
        for (std::size_t end; (end = text.find('\n', begin)) != std::string::npos; begin = end + 1)
            if (!take(std::string_view(text).substr(begin, end - begin))) return;
        text.erase(0, begin);
    }
}

void write_output_line(std::string line) { static_cast<void>(write_all(STDOUT_FILENO, line += '\n')); }

}
