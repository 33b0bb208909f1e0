#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/atomic_file.hpp"

// Keeps what the companion remembers in files that are sealed for this user: one for each player and persona, named by
// its revision. Whoever calls these sees to it that only one works at a time. The outermost text of an error is a code
// for pages.
namespace tarnivel::companion {

struct MemoryPlace {
    std::string_view account, persona;  // as a page writes them
    std::uint64_t revision = 0;
};

Result<Json> read_memories(const fs::path& folder, const MemoryPlace& place);
// Refuses a revision older than the one that is there, and removes those before the new one.
Result<Json> write_memories(const fs::path& folder, const Json& snapshot);
Result<Json> clear_memories(const fs::path& folder, const MemoryPlace& place);

}
