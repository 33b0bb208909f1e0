/*
 * Takes the same look at ports, temporary files and processes twice, once beside the test and once
 * through the isolating script, and compares what each finds.
 */
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include "platform/system/child_process.hpp"

namespace tarnivel::test {
namespace {

// What these tests rest on: two of them at once see neither each other's ports nor processes nor temporary files.
TEST(Isolated, AWorldSeesNothingOfAnother) {
    const int listening = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(listening, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(listening, 1), 0);
    // Port 0 let the system choose a free one, so the number is read back here for the script.
    getsockname(listening, reinterpret_cast<sockaddr*>(&address), &size);

    // Beside the test this prints "port", one file and one process. Through the script the port
    // line is missing, the one file is its own and the processes are 0.
    const std::string look = fmt::format(
        "touch /tmp/a-file-of-this-world; (exec 3<>/dev/tcp/127.0.0.1/{}) 2>/dev/null && echo port;"
        "ls /tmp | grep -c file; grep -l program_tests /proc/[0-9]*/comm | wc -l",
        ntohs(address.sin_port));
    const Scope scope = Scope().within(30s);
    EXPECT_EQ(run_program(scope, {.path = "bash", .arguments = {"-c", look}}).value().output, "port\n1\n1\n");
    const std::string other = TN_SOURCE_DIR "/scripts/isolated";
    EXPECT_EQ(run_program(scope, {.path = other, .arguments = {"bash", "-c", look + "; ls /tmp"}}).value().output,
              "1\n0\na-file-of-this-world\n");
    close(listening);
}

}
}
