#include "platform/system/process_load.hpp"
#include <sys/resource.h>
#include <unistd.h>
#include <cerrno>
#include "base/core/atomic_file.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/text.hpp"
#include "platform/system/linux/process_files.hpp"

namespace tarnivel {

static constexpr int below_normal_niceness = 5;

Result<> lower_priority(const ProcessHandle& process) {
    // The system keeps it for each thread; a program with a session of its own is a group, which names them all.
    if (::setpriority(PRIO_PGRP, process.pid(), below_normal_niceness) != 0) return file_failure();
    return {};
}

std::optional<CpuPriority> cpu_priority(const ProcessHandle& process) {
    errno = 0;
    const int niceness = ::getpriority(PRIO_PROCESS, process.pid());
    if (errno != 0) return {};
    return niceness == below_normal_niceness ? CpuPriority::below_normal : CpuPriority::other;
}

std::optional<std::uint64_t> working_set_bytes(const ProcessHandle& process) {
    const auto content = read_file(process_folder(process.pid()) / "statm");
    const auto fields = split_white_space(content ? std::string_view(*content) : "");
    const auto pages = fields.size() > 1 ? parse_u64(fields[1]) : std::nullopt;
    if (!pages || !process.running()) return {};
    return *pages * static_cast<std::uint64_t>(::sysconf(_SC_PAGESIZE));
}

}
