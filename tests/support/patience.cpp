#include "support/patience.hpp"
#include <unistd.h>
#include <csignal>
#include <cstdlib>

namespace tarnivel::test {

namespace {
// Without a handler of its own, the first process of a machine ignores the signal.
void end_tests(int) {
    constexpr std::string_view message = "This test hangs.\n";
    static_cast<void>(!::write(STDERR_FILENO, message.data(), message.size()));
    std::_Exit(EXIT_FAILURE);
}
}

void begin_step() {
    static const auto before = std::signal(SIGALRM, end_tests);
    static_cast<void>(before);
    ::alarm(5 * static_cast<unsigned>(patience / 1s));
}

}
