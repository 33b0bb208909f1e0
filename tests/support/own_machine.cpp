/*
 * Moves the test process into Linux namespaces with processes, mounts and a network of their own.
 * enter_own_machine forks: the outer process waits, removes the temporary folder and passes on the
 * exit status, while the inner one sets up its mounts and loopback and returns to the caller as
 * process 1. show_on_own_machine relies on that, since its mount has to stay inside.
 */
#include "support/own_machine.hpp"
#include <fcntl.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <stdexcept>
#include "base/core/file_streams.hpp"

namespace tarnivel::test {

namespace fs = std::filesystem;

// Takes the cause from errno, so it has to follow the failed call directly. It ends the process at
// once, without destructors or exit handlers.
static void require(bool done, const char* what) {
    if (done) return;
    std::perror(what);
    std::_Exit(1);
}

// The kernel takes an id map in a single write, so a short one counts as a failure and isn't
// continued.
static void write_once(const char* path, const std::string& text) {
    const int file = ::open(path, O_WRONLY | O_CLOEXEC);
    require(file >= 0 && ::write(file, text.data(), text.size()) == static_cast<ssize_t>(text.size()), path);
    ::close(file);
}

static void start_loopback() {
    const int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    ifreq loopback{};
    std::strcpy(loopback.ifr_name, "lo");
    loopback.ifr_flags = IFF_UP | IFF_RUNNING;
    require(::ioctl(socket, SIOCSIFFLAGS, &loopback) == 0, "loopback network");
    // Browsers look for no name on a machine that has no address but 127.0.0.1.
    std::strcpy(loopback.ifr_name, "lo:1");
    const sockaddr_in second{
        .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK + 1)}, .sin_zero = {}};
    std::memcpy(&loopback.ifr_addr, &second, sizeof second);
    require(::ioctl(socket, SIOCSIFADDR, &loopback) == 0, "a second address");
    ::close(socket);
}

void enter_own_machine(Desktop desktop) {
    std::string temporary = fs::temp_directory_path() / "tn-XXXXXX";  // short: sockets below it have little room
    require(::mkdtemp(temporary.data()) && ::chmod(temporary.c_str(), 0755) == 0, "temporary folder");
    const auto user = ::getuid(), group = ::getgid();
    const int own_user = user == 0 ? 0 : CLONE_NEWUSER;  // only with one may others have the rest
    require(::unshare(own_user | CLONE_NEWPID | CLONE_NEWNS | CLONE_NEWNET) == 0, "namespaces");
    if (own_user) {
        // An ordinary user's group map is accepted only after setgroups has been denied.
        write_once("/proc/self/setgroups", "deny");
        write_once("/proc/self/uid_map", fmt::format("{0} {0} 1", user));
        write_once("/proc/self/gid_map", fmt::format("{0} {0} 1", group));
    }

    // A new process namespace takes in the children, not the process that asked for it, so it is
    // the fork that yields process 1.
    const pid_t inside = ::fork();
    require(inside >= 0, "fork");
    if (inside > 0) {
        int status = 0;
        // From the terminal it reaches a watched program too, which ends in good order.
        if (desktop == Desktop::as_it_is) ::signal(SIGINT, SIG_IGN);
        ::waitpid(inside, &status, 0);
        std::error_code ignored;
        fs::remove_all(temporary, ignored);
        // A killed test counts as 128 plus the signal, as in a shell: SIGKILL, which is 9, gives
        // 137.
        std::_Exit(WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status));
    }
    ::prctl(PR_SET_PDEATHSIG, SIGKILL);
    // Comes before the other mounts, which could otherwise spread to the machine outside.
    require(::mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0, "private mounts");
    require(::mount("proc", "/proc", "proc", 0, nullptr) == 0, "/proc");
    start_loopback();
    ::setenv("TMPDIR", temporary.c_str(), 1);
    if (desktop == Desktop::as_it_is) return;
    // Virtual screens of different machines have the same number, and would take each other's socket and keyboard away.
    ::mkdir("/tmp/.X11-unix", 01777);
    for (const char* folder : {"/tmp/.X11-unix", "/var/lib/xkb"})
        require(::mount("none", folder, "tmpfs", 0, "mode=1777") == 0 || !fs::exists(folder), folder);
    ::unsetenv("DBUS_SESSION_BUS_ADDRESS");  // the desktop that it leads to isn't this machine's
}

void show_on_own_machine(const char* path, std::string_view content) {
    // Process 1 is taken as the sign that enter_own_machine has run; elsewhere the mount would
    // hide the real machine's file.
    if (::getpid() != 1) throw std::logic_error("only a machine of one's own can be changed: enter_own_machine()");
    std::string file = fs::temp_directory_path() / "shown-XXXXXX";
    const int descriptor = ::mkstemp(file.data());
    require(descriptor >= 0 && ::fchmod(descriptor, 0644) == 0, "a file to show");
    require(::write(descriptor, content.data(), content.size()) == static_cast<ssize_t>(content.size()), path);
    ::close(descriptor);
    // The bind mount covers the file without changing it, so the path must exist already.
    require(::mount(file.c_str(), path, nullptr, MS_BIND, nullptr) == 0, path);
}

}
