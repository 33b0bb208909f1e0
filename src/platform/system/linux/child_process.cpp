#include "platform/system/child_process.hpp"
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>
#include "base/core/file_streams.hpp"
#include "platform/system/linux/descriptor_watch.hpp"
#include "platform/system/linux/spawn.hpp"

namespace tarnivel {

namespace {

struct Ends {
    OpenFile own, child;
};

void never_block(const OpenFile& end) { ::fcntl(end.descriptor(), F_SETFL, O_NONBLOCK); }

// A socket and not a pipe: writing to a pipe that nobody reads any more would end this program by a signal.
Result<Ends> make_input() {
    int ends[2];
    if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return file_failure();
    Ends made{OpenFile(ends[0]), OpenFile(ends[1])};
    ::shutdown(ends[0], SHUT_RD);
    never_block(made.own);
    return made;
}

Result<Ends> make_output() {
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0) return file_failure();
    Ends made{OpenFile(ends[0]), OpenFile(ends[1])};
    never_block(made.own);
    return made;
}

enum class Progress { some, none_yet, finished };

// One read of what is there; "finished" once the child has closed its end.
Result<Progress> read_some(const OpenFile& from, std::string& into) {
    char part[65536];
    const ssize_t count = ::read(from.descriptor(), part, sizeof part);
    if (count == 0) return Progress::finished;
    if (count > 0)
        into.append(part, static_cast<std::size_t>(count));
    else if (errno != EAGAIN && errno != EINTR)
        return file_failure();
    return count > 0 ? Progress::some : Progress::none_yet;
}

Result<std::string> read_next(const Scope& scope, const OpenFile& from) {
    std::string data;
    while (true) {
        const Progress progress = TRY(read_some(from, data));
        if (progress != Progress::none_yet) return data;
        pollfd waited{from.descriptor(), POLLIN, 0};
        TRY(wait_ready(scope, {&waited, 1}));
    }
}

// Writes what fits and cuts it off.
Result<> write_some(const OpenFile& to, std::string_view& data) {
    const ssize_t count = ::send(to.descriptor(), data.data(), data.size(), MSG_NOSIGNAL);
    if (count >= 0)
        data.remove_prefix(static_cast<std::size_t>(count));
    else if (errno == EPIPE || errno == ECONNRESET)
        return fail("closed");
    else if (errno != EAGAIN && errno != EINTR)
        return file_failure();
    return {};
}

}

struct ChildProcess::State {
    ProcessHandle process;
    OpenFile input, output, errors;
    std::mutex reaping;
    std::optional<int> exit_code;

    int reap_once() {
        std::lock_guard lock(reaping);
        if (!exit_code) exit_code = reap(process);
        return *exit_code;
    }
};

ChildProcess::ChildProcess(std::unique_ptr<State> state) : state_(std::move(state)) {}
ChildProcess::ChildProcess(ChildProcess&&) noexcept = default;
ChildProcess& ChildProcess::operator=(ChildProcess&& other) noexcept {
    std::swap(state_, other.state_);
    return *this;
}

ChildProcess::~ChildProcess() {
    if (!state_) return;
    static_cast<void>(state_->process.end());
    state_->reap_once();
}

Result<ChildProcess> ChildProcess::start(const Program& program) {
    Ends input = TRY(make_input())
    , output = TRY(make_output())
    , errors = TRY(make_output());
    const Streams streams{input.child.descriptor(), output.child.descriptor(), errors.child.descriptor()};
    ProcessHandle process = TRY(spawn(program, streams, Session::shared));
    return ChildProcess(std::unique_ptr<State>(
        new State{std::move(process), std::move(input.own), std::move(output.own), std::move(errors.own), {}, {}}));
}

Result<ChildProcess> ChildProcess::start_unconnected(const Program& program) {
    ProcessHandle process = TRY(spawn(program, {}, Session::own));
    return ChildProcess(
        std::unique_ptr<State>(new State{std::move(process), OpenFile(-1), OpenFile(-1), OpenFile(-1), {}, {}}));
}

const ProcessHandle& ChildProcess::process() const { return state_->process; }

Result<> ChildProcess::write(const Scope& scope, std::string_view data) {
    while (!data.empty()) {
        const std::size_t before = data.size();
        TRY(write_some(state_->input, data));
        if (data.size() != before) continue;
        pollfd waited{state_->input.descriptor(), POLLOUT, 0};
        TRY(wait_ready(scope, {&waited, 1}));
    }
    return {};
}

void ChildProcess::close_input() { ::shutdown(state_->input.descriptor(), SHUT_WR); }

Result<std::string> ChildProcess::read_output(const Scope& scope) { return read_next(scope, state_->output); }
Result<std::string> ChildProcess::read_errors(const Scope& scope) { return read_next(scope, state_->errors); }

Result<int> ChildProcess::wait(const Scope& scope) {
    TRY(state_->process.wait(scope));
    return state_->reap_once();
}

Result<ProgramOutput> ChildProcess::talk(const Scope& scope, std::string_view input, std::size_t limit) {
    ProgramOutput said;
    pollfd waited[] = {{state_->input.descriptor(), POLLOUT, 0},
                       {state_->output.descriptor(), POLLIN, 0},
                       {state_->errors.descriptor(), POLLIN, 0},
                       {state_->process.descriptor_->descriptor(), POLLIN, 0}};
    auto& [to, out, err, ended] = waited;

    const auto read_all = [&](pollfd& from, const OpenFile& file, std::string& into) -> Result<> {
        Progress progress = Progress::some;
        while (from.fd >= 0 && progress == Progress::some) {
            progress = TRY(read_some(file, into));
            if (progress == Progress::finished) from.fd = -1;
            if (said.output.size() + said.errors.size() > limit) return fail("too_large");
        }
        return {};
    };

    bool over = false;
    while (!over) {
        if (input.empty() && to.fd >= 0) {
            close_input();
            to.fd = -1;
        }
        TRY(wait_ready(scope, waited));
        // Looked at before reading: what it said last is there by then. Its own children may keep the pipes open.
        over = ended.revents != 0;
        if (to.fd >= 0 && to.revents && !write_some(state_->input, input)) input = {};  // it need not read everything
        TRY(read_all(out, state_->output, said.output));
        TRY(read_all(err, state_->errors, said.errors));
    }
    said.exit_code = state_->reap_once();
    return said;
}

Result<ProgramOutput> run_program(const Scope& scope, const Program& program, std::string_view input,
                                  std::size_t limit) {
    ChildProcess child = TRY(ChildProcess::start(program));
    return child.talk(scope, input, limit);
}

}
