#pragma once
#include <filesystem>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/result.hpp"
#include "platform/system/process_snapshot.hpp"

namespace tarnivel {

// What to start. A name without a slash is looked up in $PATH; no shell is involved.
struct Program {
    std::filesystem::path path;
    std::vector<std::string> arguments;                            // without the program itself
    std::filesystem::path folder;                                  // to start in; empty: this program's own
    std::vector<std::pair<std::string, std::string>> environment;  // on top of this program's own
};

// Starts a program that goes on by itself, also after this one has ended.
Result<ProcessHandle> start_detached(const Program& program);

struct ProgramOutput {
    int exit_code = 0;
    std::string output;
    std::string errors;
};

// A program that belongs to this one, with pipes to its input, output and error output. It is ended with this object.
class ChildProcess {
public:
    static Result<ChildProcess> start(const Program& program);
    // Without the pipes, and so that lower_priority() can put it behind everything else
    static Result<ChildProcess> start_unconnected(const Program& program);
    ChildProcess(ChildProcess&& other) noexcept;
    ChildProcess& operator=(ChildProcess&& other) noexcept;
    ~ChildProcess();

    const ProcessHandle& process() const;

    // One task may write while others read. Fails with "closed" once the child doesn't read any more.
    Result<> write(const Scope& scope, std::string_view data);
    void close_input();

    // The next bytes, as soon as there are some; empty once the child has closed its end.
    Result<std::string> read_output(const Scope& scope);
    Result<std::string> read_errors(const Scope& scope);

    // Waits for its end. The code it ended with; 128 and the signal's number when a signal ended it.
    Result<int> wait(const Scope& scope);

private:
    friend Result<ProgramOutput> run_program(const Scope&, const Program&, std::string_view, std::size_t);
    Result<ProgramOutput> talk(const Scope& scope, std::string_view input, std::size_t limit);

    struct State;
    explicit ChildProcess(std::unique_ptr<State> state);
    std::unique_ptr<State> state_;
};

// Runs a program to its end. When the scope ends first, or it says more than the limit ("too_large"), it is ended.
Result<ProgramOutput> run_program(const Scope& scope, const Program& program, std::string_view input = {},
                                  std::size_t limit = std::numeric_limits<std::size_t>::max());

}
