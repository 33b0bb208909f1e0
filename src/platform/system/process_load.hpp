#pragma once
#include <cstdint>
#include <optional>
#include "platform/system/process_snapshot.hpp"

// How much a process may weigh on the machine, and does
namespace tarnivel {

// Everything else, such as a game, goes first: by as many steps, of 19. Only for a process that has a session of its
// own, as start_detached gives one: whoever shares it would step back too.
inline constexpr int steps_back = 5;
Result<> lower_priority(const ProcessHandle& process, int steps = steps_back);

enum class CpuPriority { below_normal, other };
std::optional<CpuPriority> cpu_priority(const ProcessHandle& process);  // nothing when it can't be told

std::optional<std::uint64_t> working_set_bytes(const ProcessHandle& process);

struct ProcessTimes {
    std::uint64_t started = 0;  // tells the process from a later one that gets the same id
    double cpu_ms = 0;          // what all its threads have used so far, for themselves and in the system
};
std::optional<ProcessTimes> process_times(std::uint32_t pid);  // nothing when it has gone

}
