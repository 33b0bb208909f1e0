/*
 * Detaches the worker from its parent's session, lowers its priority on request and carries its
 * text over standard input and output.
 */
#include "platform/recorder/linux/worker_process.hpp"
#include <sys/stat.h>
#include <unistd.h>
#include <csignal>
#include "base/core/file_streams.hpp"
#include "platform/system/process_load.hpp"

namespace tarnivel::recorder {

void become_worker_process() {
    // Otherwise a write to a closed pipe would end the process; now the write just fails.
    std::signal(SIGPIPE, SIG_IGN);
    ::setsid();
    ::umask(077);  // what it records is the player's alone
}

void let_the_game_come_first() {
    constexpr int steps = 10;
    if (const auto worker = ProcessHandle::open(own_process_id())) static_cast<void>(lower_priority(*worker, steps));
}

std::string read_input() {
    char part[4096];
    ssize_t count = 0;
    // Only an interrupted read is repeated; other errors count as the end.
    while ((count = ::read(STDIN_FILENO, part, sizeof part)) < 0 && errno == EINTR) {
    }
    return {part, static_cast<std::size_t>(std::max<ssize_t>(count, 0))};
}

void write_output_line(std::string line) { static_cast<void>(write_all(STDOUT_FILENO, line += '\n')); }

}
