#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

// A running program of the player's; others may give theirs any name. One for Windows that a compatibility layer runs
// counts under its own name, not the layer's.
struct ProcessEntry {
    std::uint32_t pid = 0;
    std::uint32_t parent = 0;
    std::string name;                // the executable's whole file name: "LeagueClientUx.exe"
    std::int64_t started_at_ms = 0;  // Unix time, to about 10 ms
};

std::uint32_t own_process_id();

std::vector<ProcessEntry> list_processes();  // in the order of their ids; empty when they can't be read

// The same for some alone, which costs far less. The test gets the executables' file names.
using ProcessNameTest = std::function<bool(std::string_view name)>;
std::vector<ProcessEntry> find_processes(const ProcessNameTest& wanted);

// Those that this program has started, or that these have, down to the wanted ones. Costs the same however many others
// run.
std::vector<ProcessEntry> find_own_descendants(const ProcessNameTest& wanted);

// Tells which processes have started. The kernel announces that to nobody but root; so ask a few times a second.
class ProcessStarts {
public:
    ProcessStarts();
    // Those that are new since the last time. Each is told once.
    std::vector<ProcessEntry> look(const ProcessNameTest& wanted);

private:
    std::vector<std::uint32_t> known_;
    std::string newest_;                  // the id that was given last
    std::map<std::uint32_t, int> young_;  // how often each will be looked at again
};

// The executable's native path, also of a Windows program; nothing when the process has gone or hides it.
std::optional<std::filesystem::path> process_image_path(std::uint32_t pid);

// Empty when the process has gone or hides them. The program itself comes first.
std::vector<std::string> process_arguments(std::uint32_t pid);

// Holds on to one process: a later one that gets the same id is never mistaken for it.
class ProcessHandle {
public:
    static Result<ProcessHandle> open(std::uint32_t pid);  // fails with "not_found" when there is none

    std::uint32_t pid() const { return pid_; }
    bool running() const;
    Result<> wait(const Scope& scope) const;  // until it has ended
    Result<> end() const;                     // at once, without asking it; fine when it has ended already

    // Calls the function once when the process ends, on a thread of its own; it must be quick. Letting go of the
    // notice cancels it and waits for a call that is under way.
    class ExitNotice;
    [[nodiscard]] ExitNotice notify(std::function<void()> ended) const;

private:
    friend class ChildProcess;
    ProcessHandle(std::uint32_t pid, OpenFile descriptor);
    std::uint32_t pid_;
    std::shared_ptr<const OpenFile> descriptor_;
};

class ProcessHandle::ExitNotice {
public:
    ExitNotice(ExitNotice&&) noexcept = default;
    ExitNotice& operator=(ExitNotice&&) noexcept = default;

private:
    friend ProcessHandle;
    explicit ExitNotice(std::shared_ptr<void> watch) : watch_(std::move(watch)) {}
    std::shared_ptr<void> watch_;
};

}
