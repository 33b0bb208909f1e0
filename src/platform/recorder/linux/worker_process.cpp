#include "platform/recorder/linux/worker_process.hpp"
#include <sys/resource.h>
#include <unistd.h>
#include <csignal>
#include "base/core/file_streams.hpp"

namespace tarnivel::recorder {

void become_worker_process() {
    std::signal(SIGPIPE, SIG_IGN);
    ::setsid();
}

void let_the_game_come_first() {
    constexpr int niceness = 10;
    // Niceness counts only among the processes of one session; between sessions it is the group's that does.
    if (auto group = FileWriter::create("/proc/self/autogroup", FileWriter::Existing::replace))
        static_cast<void>(group->write(std::to_string(niceness)));
    ::setpriority(PRIO_PGRP, 0, niceness);  // all threads; the group is this process alone
}

std::string read_input() {
    char part[4096];
    ssize_t count = 0;
    while ((count = ::read(STDIN_FILENO, part, sizeof part)) < 0 && errno == EINTR) {
    }
    return {part, static_cast<std::size_t>(std::max<ssize_t>(count, 0))};
}

void write_output_line(std::string line) { static_cast<void>(write_all(STDOUT_FILENO, line += '\n')); }

}
