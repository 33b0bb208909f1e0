#include "platform/system/process_snapshot.hpp"
#include <poll.h>
#include <unistd.h>
#include <csignal>
#include <ctime>
#include "base/core/atomic_file.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/text.hpp"
#include "platform/system/drive_paths.hpp"
#include "platform/system/linux/descriptor_watch.hpp"
#include "platform/system/linux/process_files.hpp"
#include "platform/system/users.hpp"

extern "C" {
#include <sys/pidfd.h>  // doesn't say so itself
}

namespace tarnivel {

namespace fs = std::filesystem;

namespace {

std::vector<std::string> read_arguments(std::uint32_t pid) {
    std::string content = read_file(process_folder(pid) / "cmdline").value_or("");
    if (content.ends_with('\0')) content.pop_back();
    std::vector<std::string> arguments;
    if (content.empty()) return arguments;
    for (std::string_view argument : split(content, '\0')) arguments.emplace_back(argument);
    return arguments;
}

std::string_view last_component(std::string_view path) {
    const std::size_t separator = path.find_last_of("/\\");
    return separator == std::string_view::npos ? path : path.substr(separator + 1);
}

auto executable_of(std::uint32_t pid) { return read_executable_link(fmt::format("/proc/{}/exe", pid)); }

// The compatibility layer's loaders run a Windows program under their own executable ("wine64-preloader"). The program
// stands in the arguments, first or after the loaders.
bool is_windows_loader(std::string_view executable) {
    return ascii_lower(last_component(executable)).starts_with("wine");
}

void drop_windows_loaders(std::vector<std::string>& arguments) {
    const auto program = std::ranges::find_if(
        arguments, [](const std::string& argument) { return ascii_lower(argument).ends_with(".exe"); });
    if (program != arguments.end()) arguments.erase(arguments.begin(), program);
}

// Empty for what isn't a program: the kernel's own threads, and processes that have ended.
std::string process_name(std::uint32_t pid) {
    const auto executable = executable_of(pid);
    if (executable && !is_windows_loader(*executable)) return std::string(last_component(*executable));
    if (!executable && executable.error() != std::errc::permission_denied) return {};

    std::vector<std::string> arguments = read_arguments(pid);
    if (arguments.empty()) return {};
    if (executable) {
        drop_windows_loaders(arguments);
        return std::string(last_component(arguments.front()));
    }
    // Another user's process hides its executable. Its first argument tells the whole name, if it is one.
    const std::string short_name = read_process_stat(pid).value_or(ProcessStat{}).short_name;
    const std::string_view name = last_component(arguments.front());
    return name.starts_with(short_name) ? std::string(name) : short_name;
}

std::int64_t machine_start_ms() {
    timespec now{}, running{};
    ::clock_gettime(CLOCK_REALTIME, &now);
    ::clock_gettime(CLOCK_BOOTTIME, &running);
    return (now.tv_sec - running.tv_sec) * 1000 + (now.tv_nsec - running.tv_nsec) / 1'000'000;
}

std::vector<ProcessEntry> describe(std::span<const std::uint32_t> pids, const ProcessNameTest& wanted) {
    static const std::int64_t ticks_per_second = ::sysconf(_SC_CLK_TCK);
    const std::int64_t machine_start = machine_start_ms();
    std::vector<ProcessEntry> processes;
    for (const std::uint32_t pid : pids) {
        std::string name = process_name(pid);
        if (name.empty() || !wanted(name) || !is_players_process(pid)) continue;
        const auto stat = read_process_stat(pid);
        if (!stat || stat->state == 'Z') continue;
        processes.push_back(
            {pid, stat->parent, std::move(name), machine_start + stat->started_ticks * 1000 / ticks_per_second});
    }
    return processes;
}

// The id that the system has given last, to a process or a thread: the end of "0.20 0.18 0.12 1/80 11206".
std::string newest_id() {
    const std::string load = read_file("/proc/loadavg").value_or("");
    return load.substr(load.rfind(' ') + 1);
}

// The drives that the process itself sees.
fs::path drives_of(std::uint32_t pid) {
    const std::string environment = read_file(process_folder(pid) / "environ").value_or("");
    std::string_view home;
    for (std::string_view variable : split(environment, '\0')) {
        if (variable.starts_with("WINEPREFIX=")) return fs::path(variable.substr(11)) / "dosdevices";
        if (variable.starts_with("HOME=")) home = variable.substr(5);
    }
    return home.empty() ? drives_folder() : fs::path(home) / ".wine" / "dosdevices";
}

}

std::uint32_t own_process_id() { return static_cast<std::uint32_t>(::getpid()); }

std::vector<ProcessEntry> list_processes() {
    return find_processes([](std::string_view) { return true; });
}

std::vector<ProcessEntry> find_processes(const ProcessNameTest& wanted) { return describe(process_ids(), wanted); }

std::vector<ProcessEntry> find_own_descendants(const ProcessNameTest& wanted) {
    std::vector<ProcessEntry> found;
    std::vector<std::uint32_t> parents{own_process_id()};
    while (!parents.empty()) {
        const std::vector<std::uint32_t> children = children_of(parents.back());
        parents.pop_back();
        for (const std::uint32_t child : children) {
            std::vector<ProcessEntry> process = describe({&child, 1}, wanted);
            if (process.empty())
                parents.push_back(child);
            else
                found.push_back(std::move(process.front()));
        }
    }
    std::ranges::sort(found, {}, &ProcessEntry::pid);
    return found;
}

ProcessStarts::ProcessStarts() : known_(process_ids()) {}

std::vector<ProcessEntry> ProcessStarts::look(const ProcessNameTest& wanted) {
    // Most of the time none has come, which costs far less to learn.
    if (const std::string newest = newest_id(); newest.empty() || newest != newest_) {
        newest_ = newest;
        std::vector<std::uint32_t> ids = process_ids(), started;
        std::ranges::set_difference(ids, known_, std::back_inserter(started));
        known_ = std::move(ids);
        // A process bears its parent's name until it has loaded its own program, so the first look may come too early.
        constexpr int looks = 8;
        for (const std::uint32_t pid : started) young_[pid] = looks;
    }
    if (young_.empty()) return {};

    std::vector<std::uint32_t> asked;
    for (const auto& [pid, left] : young_) asked.push_back(pid);
    std::vector<ProcessEntry> found = describe(asked, wanted);
    for (const ProcessEntry& process : found) young_.erase(process.pid);
    for (auto& [pid, left] : young_) --left;
    std::erase_if(young_, [](const auto& process) { return process.second == 0; });
    return found;
}

std::optional<fs::path> process_image_path(std::uint32_t pid) {
    auto executable = executable_of(pid);
    if (!executable) return {};
    if (!is_windows_loader(*executable)) return *executable;

    const std::vector<std::string> arguments = process_arguments(pid);
    if (arguments.empty() || !ascii_lower(arguments.front()).ends_with(".exe")) return *executable;
    if (auto path = native_path(arguments.front(), drives_of(pid))) return path;
    // Started by its name alone, from its own folder.
    std::error_code error;
    const fs::path folder = fs::read_symlink(process_folder(pid) / "cwd", error);
    const fs::path path = folder / replace_all(arguments.front(), "\\", "/");
    if (error || !fs::exists(path, error)) return {};
    return path;
}

std::vector<std::string> process_arguments(std::uint32_t pid) {
    std::vector<std::string> arguments = read_arguments(pid);
    const auto executable = executable_of(pid);
    if (executable && is_windows_loader(*executable)) drop_windows_loaders(arguments);
    return arguments;
}

ProcessHandle::ProcessHandle(std::uint32_t pid, OpenFile descriptor)
    : pid_(pid), descriptor_(std::make_shared<const OpenFile>(std::move(descriptor))) {}

Result<ProcessHandle> ProcessHandle::open(std::uint32_t pid) {
    OpenFile descriptor(::pidfd_open(static_cast<pid_t>(pid), 0));
    if (descriptor.descriptor() < 0) return errno == ESRCH ? fail("not_found") : file_failure();
    return ProcessHandle(pid, std::move(descriptor));
}

bool ProcessHandle::running() const {
    pollfd ended{descriptor_->descriptor(), POLLIN, 0};
    return ::poll(&ended, 1, 0) == 0;
}

Result<> ProcessHandle::wait(const Scope& scope) const {
    pollfd ended{descriptor_->descriptor(), POLLIN, 0};
    return wait_ready(scope, {&ended, 1});
}

Result<> ProcessHandle::end() const {
    if (::pidfd_send_signal(descriptor_->descriptor(), SIGKILL, nullptr, 0) == 0 || errno == ESRCH) return {};
    return file_failure();
}

ProcessHandle::ExitNotice ProcessHandle::notify(std::function<void()> ended) const {
    return ExitNotice(watch_descriptor(descriptor_->descriptor(), POLLIN, std::move(ended)));
}

}
