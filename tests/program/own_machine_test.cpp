/*
 * Checks that a process which enters its own machine is cut off from its parent. The parent
 * listens on a loopback port and notes its temporary folder; a forked child enters the machine,
 * looks for both and answers with its exit status.
 */
#include "support/own_machine.hpp"
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>
#include <filesystem>

namespace tarnivel::test {
namespace {

bool answers(const sockaddr_in& address) {
    const int client = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool connected = connect(client, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(client);
    return connected;
}

// What all tests of the whole program rest on: two at once see neither each other's ports nor files nor processes.
TEST(OwnMachine, SeesNothingOfAnother) {
    const int listening = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(listening, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(listening, 1), 0);
    getsockname(listening, reinterpret_cast<sockaddr*>(&address), &size);
    // Shows that the port does answer here, so that the child's failure to connect means
    // something.
    ASSERT_TRUE(answers(address));

    const auto temporary = std::filesystem::temp_directory_path();
    const pid_t other = fork();
    if (other == 0) {
        enter_own_machine();
        const bool alone = getpid() == 1 && !answers(address) && std::filesystem::temp_directory_path() != temporary;
        // Leaves at once, without the exit handlers that the child has inherited from the test
        // program.
        _exit(alone ? 0 : 1);
    }
    int status = -1;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
    close(listening);
}

}
}
