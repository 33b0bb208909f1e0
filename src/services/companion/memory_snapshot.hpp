#pragma once
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// What the companion remembers of one player, as one of its personas: up to 200 short texts, which its page keeps and
// numbers. These errors are codes for that page.
namespace tarnivel::companion {

inline constexpr std::string_view memory_snapshot_schema = "tarnivel_companion_memory_cache_snapshot_v1";

// Each as it is stored
Result<std::string> check_memory_account(std::string_view fingerprint);  // 64 hexadecimal digits
Result<std::string> check_memory_persona(std::string_view slot);

// With every text as it is stored. A member that nobody knows spoils the whole: it may change what the others mean.
Result<Json> check_memory_snapshot(const Json& value);

std::string memory_snapshot_text(const Json& snapshot);  // with its members in their declared order

}
