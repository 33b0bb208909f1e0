#include <algorithm>
#include <cstdio>
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "platform/net/held_port.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/users.hpp"
#include "service/answers.hpp"

// tarnivel_service PROGRAM PID SOCKET: serves at that descriptor as long as that program runs.
// tarnivel_service --listen COMMAND...: takes a port, says where it is, and becomes that command, which gets the
// descriptor as its last argument. scripts/with-service starts both.
namespace tarnivel::service {
namespace {

constexpr int first_port = 29160, ports = 20;
constexpr std::size_t longest_question = 1 << 20;  // the rest isn't read to learn that it isn't offered

// Nobody can have a host of this kind, so a build that names it names no service.
bool build_has_a_service() {
    const Json release = json_resource("release.json");
    return release["production"].as_bool().value_or(true) ||
           !release["internationalOrigin"].as_text().value_or("").ends_with(".invalid");
}

// Each user has a port of his own, which stays the same: the program stores where its player signed in. But others may
// hold them all.
Result<HeldPort> take_port() {
    for (int step = 0; step < ports; ++step) {
        const int port = first_port + (static_cast<int>(session_user() % ports) + step) % ports;
        if (auto taken = HeldPort::take(static_cast<std::uint16_t>(port))) return taken;
    }
    constexpr std::uint16_t any_free = 0;
    return HeldPort::take(any_free);
}

const ProcessEntry* find_process(const std::vector<ProcessEntry>& all, auto test) {
    const auto found = std::ranges::find_if(all, test);
    return found == all.end() ? nullptr : &*found;
}

// The program, or the copy of itself that it leaves behind when it starts again
class Served {
public:
    Served(std::string program, std::uint32_t pid) : program_(std::move(program)) {
        const auto processes = list_processes();
        const ProcessEntry* found = find_process(processes, [&](const auto& process) { return process.pid == pid; });
        if (!found) found = find_process(processes, [&](const auto& process) { return is_copy(process); });
        if (found) running_ = *found;
    }

    bool runs() const { return running_.has_value(); }
    void wait_for_end() {
        while (running_) {
            if (const auto process = ProcessHandle::open(running_->pid)) static_cast<void>(process->wait(Scope()));
            const std::int64_t since = running_->started_at_ms;
            const auto processes = list_processes();
            const ProcessEntry* copy = find_process(
                processes, [&](const auto& process) { return is_copy(process) && process.started_at_ms >= since; });
            running_ = copy ? std::optional(*copy) : std::nullopt;
        }
    }

private:
    bool is_copy(const ProcessEntry& process) const {
        return process.name == program_ && process_user(process.pid) == session_user();
    }

    const std::string program_;
    std::optional<ProcessEntry> running_;
};

int fail_with(const Error& error) { return std::fprintf(stderr, "tarnivel_service: %s\n", error.text().c_str()), 1; }

int listen(std::vector<std::string> command) {
    if (build_has_a_service()) return 0;
    const auto port = take_port();
    if (!port) return fail_with(port.error());
    std::printf("http://127.0.0.1:%d\n", port->number());
    std::fflush(stdout);
    return fail_with(port->leave_to(std::move(command)));
}

int serve(const fs::path& program, std::uint32_t pid, int socket) {
    Served served(program.filename(), pid);
    if (!served.runs()) return 0;
    const auto data = app_data_dir();
    if (!data) return fail_with(data.error());
    Accounts accounts(*data / "service" / "accounts.json");
    const Answers answers(accounts);
    const auto server =
        LoopbackServer::start({.held_port = socket,
                               .http = [&](const ServerRequest& request) { return answers.to(request); },
                               .body_limit = longest_question,
                               .unreadable = Answers::not_offered()});
    if (!server) return fail_with(server.error());
    served.wait_for_end();
    return 0;
}

}
}

int main(int count, char** arguments) {
    using tarnivel::parse_u64;
    tarnivel::leave_folders_of_others();
    if (count > 2 && arguments[1] == std::string_view("--listen"))
        return tarnivel::service::listen({arguments + 2, arguments + count});
    const auto pid = count == 4 ? parse_u64(arguments[2]) : std::nullopt;
    const auto socket = count == 4 ? parse_u64(arguments[3]) : std::nullopt;
    if (pid && socket)
        return tarnivel::service::serve(arguments[1], static_cast<std::uint32_t>(*pid), static_cast<int>(*socket));
    std::fputs("usage: tarnivel_service PROGRAM PID SOCKET\n       tarnivel_service --listen COMMAND...\n", stderr);
    return 2;
}
