#pragma once
#include <cstdint>
#include <optional>
#include <string>

// What this machine is like, and what tells it and its user apart from others.
namespace tarnivel {

// The machine's own identifier, as it was read: the registry's `MachineGuid`, else the operating system's. It must not
// leave this machine unhashed.
std::optional<std::string> machine_identifier();

std::string machine_start();  // another one each time that the machine is started
std::uint64_t running_ms();   // since then, asleep or awake

std::uint64_t physical_memory_bytes();                  // 0 when it can't be told
std::optional<std::uint64_t> available_memory_bytes();  // what programs could still get without swapping

std::optional<std::string> system_locale();  // "zh-CN"; nothing when the user has set none

// The nation that the user has chosen, by its number in the registry of nations that the backend uses.
inline constexpr int nation_china = 45;
std::optional<int> user_nation();

}
