#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What a page reports of what went wrong there, as a record that may be kept: known members within bounds, and texts
// without what tells who the player is.
namespace tarnivel::diagnostics {

Json normalize_renderer_diagnostic(const Json& payload, std::string_view surface, std::uint64_t now_ms);

// Equal for reports of the same fault at the same place
std::string renderer_fingerprint(const Json& record);

}
