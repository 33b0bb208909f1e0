#pragma once
#include <cstdint>
#include "base/core/json.hpp"

// Every pack says for which engine it was written: each number stands for what a program must know to run its rules.
// One that knows less refuses the pack instead of reading it wrongly.
namespace tarnivel::coach {

inline constexpr std::uint64_t newest_pack_engine = 13;

// The engine that the conditions, texts and delivery of a pack entry need, with those of its branches
std::uint64_t engine_of_entry(const Json& entry);
std::uint64_t minimal_pack_engine(const Json& entries);

// Whether conditions hold something that this engine doesn't know; nothing knows what this program doesn't.
bool has_newer_condition_members(const Json& conditions, std::uint64_t engine);
bool has_newer_condition_kinds(const Json& conditions, std::uint64_t engine);

}
