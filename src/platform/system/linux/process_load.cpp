#include "platform/system/process_load.hpp"
#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>
#include <cerrno>
#include <ctime>
#include "base/core/atomic_file.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/text.hpp"
#include "platform/system/linux/process_files.hpp"

namespace tarnivel {

namespace {

std::filesystem::path session_file(std::uint32_t pid) { return process_folder(pid) / "autogroup"; }

// Niceness counts only among the processes of one session. Between sessions it is each session's own that does, on
// systems that weigh them at all.
Result<> lower_session(std::uint32_t pid, int niceness) {
    const OpenFile file(::open(session_file(pid).c_str(), O_WRONLY | O_CLOEXEC));
    if (file.descriptor() < 0) return errno == ENOENT ? Result<>() : file_failure();
    const std::string value = std::to_string(niceness);
    const Scope patience = Scope().within(1s);
    while (::write(file.descriptor(), value.data(), value.size()) < 0) {
        // Ordinary users, all of them together, get one such change in a tenth of a second.
        if (errno != EAGAIN) return file_failure();
        TRY(patience.sleep(50ms));
    }
    return {};
}

// The file says "/autogroup-29 nice 5".
int session_niceness(std::uint32_t pid, int otherwise) {
    const auto content = read_file(session_file(pid));
    const auto fields = split_white_space(content ? std::string_view(*content) : "");
    return fields.empty() ? otherwise : static_cast<int>(parse_i64(fields.back()).value_or(0));
}

}

Result<> lower_priority(const ProcessHandle& process, int steps) {
    const auto pid = static_cast<pid_t>(process.pid());
    if (::getsid(pid) != pid) return fail("not_alone_in_its_session");
    // The system keeps it for each thread; who leads a session leads a group as well, which names them all.
    if (::setpriority(PRIO_PGRP, process.pid(), steps) != 0) return file_failure();
    return lower_session(process.pid(), steps);
}

std::optional<CpuPriority> cpu_priority(const ProcessHandle& process) {
    errno = 0;
    const int niceness = ::getpriority(PRIO_PROCESS, process.pid());
    if (errno != 0) return {};
    const bool is_lowered = niceness == steps_back && session_niceness(process.pid(), niceness) == steps_back;
    return is_lowered ? CpuPriority::below_normal : CpuPriority::other;
}

std::optional<std::uint64_t> working_set_bytes(const ProcessHandle& process) {
    const auto content = read_file(process_folder(process.pid()) / "statm");
    const auto fields = split_white_space(content ? std::string_view(*content) : "");
    const auto pages = fields.size() > 1 ? parse_u64(fields[1]) : std::nullopt;
    if (!pages || !process.running()) return {};
    return *pages * static_cast<std::uint64_t>(::sysconf(_SC_PAGESIZE));
}

std::optional<ProcessTimes> process_times(std::uint32_t pid) {
    clockid_t clock{};
    timespec used{};
    if (::clock_getcpuclockid(static_cast<pid_t>(pid), &clock) != 0 || ::clock_gettime(clock, &used) != 0) return {};
    const auto stat = read_process_stat(pid);
    if (!stat || stat->state == 'Z') return {};
    return ProcessTimes{static_cast<std::uint64_t>(stat->started_ticks),
                        static_cast<double>(used.tv_sec) * 1e3 + static_cast<double>(used.tv_nsec) / 1e6};
}

}
