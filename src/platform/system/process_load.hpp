#pragma once
#include <cstdint>
#include <optional>
#include "platform/system/process_snapshot.hpp"

// How much another process may weigh on the machine, and does
namespace tarnivel {

// Everything else, such as a game, goes first. For a program that start_detached has just started.
Result<> lower_priority(const ProcessHandle& process);

enum class CpuPriority { below_normal, other };
std::optional<CpuPriority> cpu_priority(const ProcessHandle& process);  // nothing when it can't be told

std::optional<std::uint64_t> working_set_bytes(const ProcessHandle& process);

}
