#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::architecture {

// Places that go on using a guarded value after its lock was let go: the guard that lock() returns ends with the
// expression, and no type can tell a reference that is kept from one that is only read.
std::vector<std::string> locks_ended_too_early(std::string_view path, std::string_view content);

}
