/*
 * Starts child processes with posix_spawnp and collects their exit codes. spawn() puts together
 * the arguments, the environment, the file actions and the attributes, then trades the new pid for
 * a ProcessHandle. What set_own_variable() changes is meant for this process alone: it files the
 * earlier values in own_variables, and environment_for() reads them under the same lock to give
 * children the old ones. A child that was started has to be reaped afterwards, either by reap(),
 * which blocks, or by reap_when_ended(), as start_detached() does.
 */
#include "platform/system/linux/spawn.hpp"
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>
#include <cstdlib>
#include <map>
#include <optional>
#include "base/core/file_streams.hpp"
#include "platform/system/linux/descriptor_watch.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

class FileActions {
public:
    FileActions(const Program& program, const Streams& streams) {
        ::posix_spawn_file_actions_init(&actions_);
        // The order counts: the child carries these actions out as they were added, so its three
        // streams are in place before everything from descriptor 3 up is closed.
        connect(streams.input, STDIN_FILENO, O_RDONLY);
        connect(streams.output, STDOUT_FILENO, O_WRONLY);
        connect(streams.errors, STDERR_FILENO, O_WRONLY);
        // Libraries open descriptors that a child would keep open for no reason.
        ::posix_spawn_file_actions_addclosefrom_np(&actions_, STDERR_FILENO + 1);
        // The child changes folder before the program is looked up, so a relative path would be
        // taken from there. That is why spawn() passes on an absolute one.
        if (!program.folder.empty()) ::posix_spawn_file_actions_addchdir_np(&actions_, program.folder.c_str());
    }
    ~FileActions() { ::posix_spawn_file_actions_destroy(&actions_); }
    // A copy would destroy the same actions a second time.
    FileActions(const FileActions&) = delete;
    const posix_spawn_file_actions_t* get() const { return &actions_; }

private:
    // A stream that leads nowhere is opened on /dev/null rather than left closed, or the child's
    // first own file would land on its number. The copy that dup2 makes doesn't close on exec,
    // even where the original does.
    void connect(int from, int to, int mode) {
        if (from < 0)
            ::posix_spawn_file_actions_addopen(&actions_, to, "/dev/null", mode, 0);
        else
            ::posix_spawn_file_actions_adddup2(&actions_, from, to);
    }
    posix_spawn_file_actions_t actions_;
};

class Attributes {
public:
    explicit Attributes(Session session) {
        ::posix_spawnattr_init(&attributes_);
        // What this program blocks or ignores isn't the child's business.
        sigset_t none, all;
        ::sigemptyset(&none);
        ::sigfillset(&all);
        ::posix_spawnattr_setsigmask(&attributes_, &none);
        ::posix_spawnattr_setsigdefault(&attributes_, &all);
        // The mask and the default signals set above only take effect with their flags.
        const int flags =
            POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | (session == Session::own ? POSIX_SPAWN_SETSID : 0);
        ::posix_spawnattr_setflags(&attributes_, static_cast<short>(flags));
    }
    ~Attributes() { ::posix_spawnattr_destroy(&attributes_); }
    Attributes(const Attributes&) = delete;
    const posix_spawnattr_t* get() const { return &attributes_; }

private:
    posix_spawnattr_t attributes_;
};

// By their names, each with "=": what others get in their place, if anything
Guarded<std::map<std::string, std::optional<std::string>, std::less<>>> own_variables;

// Three sources, the first that knows a name wins: the program's own variables, the values kept
// back in own_variables, then this process's environment.
std::vector<std::string> environment_for(const Program& program) {
    std::vector<std::string> variables;
    for (const auto& [name, value] : program.environment) variables.push_back(name + "=" + value);
    const std::size_t added = variables.size();
    const auto kept_back = own_variables.lock();
    for (char** variable = environ; *variable; ++variable) {
        const std::string_view own = *variable;
        // The "=" stays on the name: "PATH=" can't be taken for the start of "PATHS=/x".
        const std::string_view name = own.substr(0, own.find('=') + 1);
        // Made anew for each variable, since adding to the vector may move its storage.
        const auto replaced = std::span(variables).first(added);
        if (std::ranges::any_of(replaced, [&](const std::string& v) { return v.starts_with(name); })) continue;
        const auto before = kept_back->find(name);
        // Without an entry the variable is passed on as it is. With one the child gets the earlier
        // value, or no such variable if there was none.
        if (before == kept_back->end())
            variables.emplace_back(own);
        else if (before->second)
            variables.push_back(before->first + *before->second);
    }
    return variables;
}

// The pointers lead into the strings, so `texts` has to outlive them unchanged. The null at the
// end is how exec finds the end of the list.
std::vector<char*> pointers(std::vector<std::string>& texts) {
    std::vector<char*> all;
    for (std::string& text : texts) all.push_back(text.data());
    all.push_back(nullptr);
    return all;
}

// An exit with 3 gives 3; an end by SIGKILL, signal 9, gives 137.
int exit_code(const siginfo_t& end) { return end.si_code == CLD_EXITED ? end.si_status : 128 + end.si_status; }

}

fs::path program_to_start(const Program& program) {
    const bool searched = program.path.native().find('/') == std::string::npos;
    return searched ? program.path : fs::absolute(program.path);
}

void set_own_variable(const std::string& name, const std::string& value) {
    const auto kept_back = own_variables.lock();  // until it is set: a program that starts now reads them all
    const char* before = std::getenv(name.c_str());
    // Only the first call for a name stores anything, so setting it twice still leaves others the
    // value from before both.
    kept_back->try_emplace(name + "=", before ? std::optional<std::string>(before) : std::nullopt);
    ::setenv(name.c_str(), value.c_str(), 1);
}

Result<ProcessHandle> spawn(const Program& program, const Streams& streams, Session session) {
    const fs::path path = program_to_start(program);

    std::vector<std::string> arguments{path.native()};
    arguments.insert(arguments.end(), program.arguments.begin(), program.arguments.end());
    std::vector<std::string> environment = environment_for(program);
    const FileActions actions(program, streams);
    const Attributes attributes(session);

    pid_t pid = 0;
    // posix_spawnp returns its error instead of setting errno, so it is stored there by hand. The
    // two pointer lists are temporaries that last until the call has returned.
    errno = ::posix_spawnp(&pid, path.c_str(), actions.get(), attributes.get(), pointers(arguments).data(),
                           pointers(environment).data());
    if (errno != 0) return in("starting " + path.string(), Result<ProcessHandle>(file_failure()));

    auto child = ProcessHandle::open(static_cast<std::uint32_t>(pid));
    if (!child) {
        // Without a handle nobody could end it or wait for it.
        ::kill(pid, SIGKILL);
        ::waitpid(pid, nullptr, 0);
    }
    return child;
}

int reap(const ProcessHandle& child) {
    siginfo_t end{};
    // A signal handler may interrupt the wait, which is then taken up again.
    while (::waitid(P_PID, child.pid(), &end, WEXITED) != 0 && errno == EINTR) {
    }
    return exit_code(end);
}

void reap_when_ended(const ProcessHandle& child) {
    // The watch keeps itself alive until it has been called.
    auto notice = std::make_shared<std::optional<ProcessHandle::ExitNotice>>();
    notice->emplace(child.notify([child, notice] { reap(child); }));
}

Result<ProcessHandle> start_detached(const Program& program) {
    ProcessHandle child = TRY(spawn(program, {}, Session::own));
    reap_when_ended(child);
    return child;
}

}
