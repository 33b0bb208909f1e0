#include <algorithm>
#include <cstdio>
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/users.hpp"
#include "service/answers.hpp"

// tarnivel_service PROGRAM PID: says where it listens, and serves as long as that program runs. scripts/with-service
// starts it.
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

// Each user has a port of his own, which stays the same: the program stores where its player signed in.
Result<std::unique_ptr<LoopbackServer>> listen(const Answers& answers) {
    Result<std::unique_ptr<LoopbackServer>> server = fail("no port");
    for (int step = 0; step < ports && !server; ++step) {
        const int port = first_port + (static_cast<int>(session_user() % ports) + step) % ports;
        server = LoopbackServer::start({.port = static_cast<std::uint16_t>(port),
                                        .http = [&](const ServerRequest& request) { return answers.to(request); },
                                        .body_limit = longest_question,
                                        .unreadable = Answers::not_offered()});
    }
    return server;
}

const ProcessEntry* find_process(const std::vector<ProcessEntry>& all, auto test) {
    const auto found = std::ranges::find_if(all, test);
    return found == all.end() ? nullptr : &*found;
}

// A program that starts again leaves a copy of itself behind.
void wait_for_end(const std::string& program, std::uint32_t pid) {
    auto processes = list_processes();
    const ProcessEntry* running = find_process(processes, [&](const auto& process) { return process.pid == pid; });
    const std::int64_t since = running ? running->started_at_ms : 0;
    while (running) {
        if (const auto process = ProcessHandle::open(running->pid)) static_cast<void>(process->wait(Scope()));
        processes = list_processes();
        running = find_process(
            processes, [&](const auto& process) { return process.name == program && process.started_at_ms >= since; });
    }
}

int run(const fs::path& program, std::uint32_t pid) {
    if (build_has_a_service()) return 0;
    const auto data = app_data_dir();
    if (!data) return std::fprintf(stderr, "tarnivel_service: %s\n", data.error().text().c_str()), 1;
    Accounts accounts(*data / "service" / "accounts.json");
    const Answers answers(accounts);
    const auto server = listen(answers);
    if (!server) return std::fprintf(stderr, "tarnivel_service: %s\n", server.error().text().c_str()), 1;
    std::printf("http://127.0.0.1:%d\n", (*server)->port());
    std::fflush(stdout);
    wait_for_end(program.filename(), pid);
    return 0;
}

}
}

int main(int count, char** arguments) {
    const auto pid = count == 3 ? tarnivel::parse_u64(arguments[2]) : std::nullopt;
    if (pid) return tarnivel::service::run(arguments[1], static_cast<std::uint32_t>(*pid));
    std::fputs("usage: tarnivel_service PROGRAM PID\n", stderr);
    return 2;
}
