#pragma once
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// What may be kept of how the screen was captured, minute by minute, and of what the overlays did meanwhile: named
// members, words from fixed lists and numbers within bounds. What was reduced once stays as it is.
Json sanitize_capture_diagnostics(const Json& raw);

}
