#include <algorithm>
#include <cstdio>
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/users.hpp"
#include "service/answers.hpp"

// tarnivel_service PROGRAM PID [PORT]: says where it listens, and serves as long as that program runs. With a port, it
// takes the place of one that has died. scripts/with-service starts it.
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

Result<std::unique_ptr<LoopbackServer>> listen_at(std::uint16_t port, const Answers& answers) {
    return LoopbackServer::start({.port = port,
                                  .http = [&](const ServerRequest& request) { return answers.to(request); },
                                  .body_limit = longest_question,
                                  .unreadable = Answers::not_offered()});
}

// Each user has a port of his own, which stays the same: the program stores where its player signed in. But others may
// hold them all.
Result<std::unique_ptr<LoopbackServer>> listen(const Answers& answers) {
    for (int step = 0; step < ports; ++step) {
        const int port = first_port + (static_cast<int>(session_user() % ports) + step) % ports;
        if (auto server = listen_at(static_cast<std::uint16_t>(port), answers)) return server;
    }
    constexpr std::uint16_t any_free = 0;
    return listen_at(any_free, answers);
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

int run(const fs::path& program, std::uint32_t pid, std::optional<std::uint16_t> port) {
    Served served(program.filename(), pid);
    if (build_has_a_service() || !served.runs()) return 0;
    const auto data = app_data_dir();
    if (!data) return fail_with(data.error());
    Accounts accounts(*data / "service" / "accounts.json");
    const Answers answers(accounts);
    const auto server = port ? listen_at(*port, answers) : listen(answers);
    if (!server) return fail_with(server.error());
    std::printf("http://127.0.0.1:%d\n", (*server)->port());
    std::fflush(stdout);
    served.wait_for_end();
    return 0;
}

}
}

int main(int count, char** arguments) {
    using tarnivel::parse_u64;
    const auto pid = count == 3 || count == 4 ? parse_u64(arguments[2]) : std::nullopt;
    const auto port = count == 4 ? parse_u64(arguments[3]) : std::nullopt;
    if (pid && port.has_value() == (count == 4))
        return tarnivel::service::run(arguments[1], static_cast<std::uint32_t>(*pid),
                                      port.transform([](auto number) { return static_cast<std::uint16_t>(number); }));
    std::fputs("usage: tarnivel_service PROGRAM PID [PORT]\n", stderr);
    return 2;
}
